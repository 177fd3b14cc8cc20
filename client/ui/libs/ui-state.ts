/** What parts of the page say of themselves, so that helpers can ask without importing them. */
let isDropdownOpen = (): boolean => false;

export const provideActionDropdownState = (isOpen: () => boolean): void => {
  isDropdownOpen = isOpen;
};

/** True while the shared action menu is open. */
export const actionDropdownActive = (): boolean => isDropdownOpen();

/** View models by which workflows and hotkeys reach a page that is shown. */
export const vmRegister = {
  demog: "demog",
  session: "session",
  reporting: "reporting",
  history: "history",
  patientPage: "patientPage",
  calendarPage: "calendarPage",
  stackPage: "stackPage",
  searchBar: "searchBar",
} as const;
export type VmName = (typeof vmRegister)[keyof typeof vmRegister];

/** The members that others call; each view has those that its page's contract names. */
export interface ViewModel {
  /** Writes the edited text into the form model. */
  pushEditorToModel?(): unknown;
  signalPushModelToHX?(force?: boolean): void;
  /** Waiting room: the keyboard goes to the list. */
  mainFocus?(): void;
  /** Waiting room: the keyboard goes to the reason of one who was just put on the list. */
  focusReasonOn?(queryId: string): void;
  /** Patient page: the open closed record may be edited. */
  allowEditClosed?(): void;
  // biome-ignore lint/suspicious/noExplicitAny: pages register more than is named here
  [member: string]: any;
}

const register = new Map<string, ViewModel>();

export const setVmRef = (name: VmName, { viewModel }: { viewModel: ViewModel }): void => {
  register.set(name, viewModel);
};
export const unsetVmRef = (name: VmName): void => {
  register.delete(name);
};
/** The registered view model, false when its page is not shown. */
export const getVmRef = (name: VmName): ViewModel | false => register.get(name) ?? false;
