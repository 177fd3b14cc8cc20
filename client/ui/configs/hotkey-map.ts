/** Every named key of the user interface; `libs/keys.ts` explains the notation. */

/** Keys that carry their caption for the help. */
export const kbdFull = {
  helpHotkeys: { k: "alt+shift+n", t: "Nápoveda o rýchlych klávesách" },
} as const;

/**
 * The status bar names F7 and F8 in its legends as plain text of its own. A change of these keys
 * has to be repeated there.
 */
const pages = {
  pageStack: "alt+o,alt+c/f7",
  pageCalendar: "alt+o,alt+k/f8",
  pageHelp: "alt+o,alt+n",
};

/**
 * The hint `toSession` in the status bar spells out `pagePacientSession` as Alt+K, Alt+V by hand,
 * and the legends do the same with F6, Ctrl+Enter and Alt+Enter. They do not follow a change made
 * here.
 */
const patientPage = {
  pagePacientSplit: "alt+k,alt+r",
  pagePacientSession: "alt+k,alt+v",
  pagePacientHistory: "alt+k,alt+h",
  pagePacientDemographics: "alt+k,alt+u",
  pagePacientReporting: "alt+k,alt+c",
  pagePacientCloseDekurz: "alt+x/f6",
  pagePacientCloseDekurzForce: "alt+shift+x",
  pagePacientCheckHr: "ctrl+k",
  pagePacientHistoryEditSession: "ctrl+enter",
  pagePacientHistoryEditSessionClosed: "alt+enter",
  pagePacientHistoryCreateNewSession: "alt+ins",
  pagePacientHistoryEditSessionReporting: "ctrl+alt+enter",
  pagePacientHistoryKillSessionReporting: "ctrl+shift+delete",
};

/**
 * `ctrl++` and `ctrl+-` also stand in the editor's group. That is possible because the map is
 * keyed by name, so one combination may serve several names.
 */
const history = {
  expandAllSessions: "ctrl++",
  collapseAllSessions: "ctrl+-",
  expandSessionsWithCommentOrPriority: "ctrl+shift++",
  loadMoreSessions: "alt+PgDown",
  loadAllSessions: "alt+shift+PgDown",
};

/**
 * The last entry is no key combination, so code that goes through all values of the map must not
 * take each of them for a key.
 */
const calendar = {
  calendarShowTypes: "alt+t",
  calendarFindDate: "ctrl+shift+f",
  calendarObj: "shift+enter",
  calendarObjThroughDekurz: "ctrl+shift+enter",
  calendarObjInOwnDekurz: "alt+enter",
  calendarViewCopyFrom: "ctrl+1",
  calendarViewCopyUntil: "ctrl+2",
  calendarViewCopyDays: "ctrl+3",
  /** Typed into the search line, not pressed. */
  cmdCalendarRezervuj: "?",
};

const waitingRoom = {
  stackMovePatientUp: "ctrl+↑",
  stackMovePatientDown: "ctrl+↓",
  stackMovePatientFirst: "ctrl+home",
  stackMovePatientToList: "shift+tab",
  stackToggleCalendar: "ctrl+k",
  sbAddToCakaren: "alt+c",
};

/**
 * Several names share a key on purpose of the map's form: `sbSelectFocusedItem` and
 * `sbDefaultAction` are both `enter`. Each can be changed without the other, so look for its
 * partner before changing one.
 */
const searchBar = {
  sbShowHints: "ctrl+space/f2",
  sbCreateNew: "ctrl+ins",
  sbCreateNewAlt: "ctrl+alt+ins",
  sbCreateShowOptions: "ctrl+shift+ins",
  sbSelectFocusedItem: "enter",
  sbDefaultAction: "enter",
  sbDeactivate: "esc",
  sbCloseEditorDropDownAndMoveCarretToEnd: "esc",
  sbMoveUp: "↑",
  sbMoveDown: "↓",
  sbMovePageUp: "↖",
  sbMovePageDown: "↘",
  sbGotoFirst: "ctrl+⇞",
  sbGotoLast: "ctrl+⇟",
  sbEnrichResults: "ctrl+shift+x",
  sbShowAllActions: "alt+a",
  sbSelectItem: "alt+space",
  sbSelectClear: "alt+shift+space",
  sbActionEnter: "alt+enter",
  sbActionPrint: "ctrl+p/f5",
  sbActionPrintConfirm: "ctrl+p/f5",
  sbActionExport: "ctrl+e",
  sbActionSetup: "ctrl+shift+p",
};

/**
 * `helpHotkeys` is taken from `kbdFull`, so the key has a single source in the code. The status
 * bar's hint for the session view still writes it out as Alt + Shift + n.
 */
const menus = {
  search: "alt+h",
  menuMain: "alt+m",
  maskPanel: "alt+f",
  maskWizard: "alt+shift+f",
  selectIdentity: "alt+i",
  helpHotkeys: kbdFull.helpHotkeys.k,
  scanner: "ctrl+l",
  toggleSpeedial: "alt+shift+a",
  toggleSummarySpeedial: "alt+shift+s",
  openPatientOverview: "alt+s",
  toggleSpeedialFlag: "ctrl+space/f2",
  openSearchableField: "ctrl+space/f2",
  exportData: "ctrl+s",
};

/**
 * `dialogSubmit` and `openFile` are both `ctrl+enter`, and `copyMessage` equals the editor's
 * `copyPlain`. A lookup by combination over the whole map would thus be ambiguous; look up by
 * name.
 */
const dialogsAndFiles = {
  dialogSubmit: "ctrl+enter",
  dialogClose: "esc",
  addFile: "ins",
  removeFile: "del",
  moveFileLeft: "ctrl+←",
  moveFileRight: "ctrl+→",
  openFile: "ctrl+enter",
  copyMessage: "ctrl+shift+c",
  copyMessageText: "ctrl+c",
};

/**
 * `editor-hotkeys.ts` takes its combinations from this group and uses each string whole as a
 * lookup key. `useTemplate` is therefore one entry, `ctrl+[f1-f12]`, and looking up `ctrl+f3`
 * directly does not find it.
 */
const editor = {
  sectionDropdown: "ctrl+space/f2",
  openCurrentValue: "ctrl+shift+space",
  addNewSection: "ctrl+ins/f1",
  addNewSectionBefore: "ctrl+shift+ins",
  addNewSectionToEnd: "ctrl+end",
  duplicateSection: "ctrl+d",
  delete: "ctrl+del",
  moveSectionUp: "ctrl+↑",
  moveSectionDown: "ctrl+↓",
  next: "tab",
  previous: "shift+tab",
  nextSection: "alt+↓",
  previousSection: "alt+↑",
  leaveEditor: "alt+esc",
  copyNormal: "ctrl+c",
  copyPlain: "ctrl+shift+c",
  pasteNormal: "ctrl+v",
  pastePlain: "ctrl+shift+v",
  snippetDropdown: "ctrl+alt+shift+space/f9",
  undo: "ctrl+z",
  redo: "ctrl+shift+z",
  useTemplate: "ctrl+[f1-f12]",
  backToEditor: "esc",
  collapseSection: "ctrl+-",
  uncollapseSection: "ctrl++",
  selectNextSection: "alt+o",
  selectPreviousSection: "alt+shift+o",
  selectGroupSections: "ctrl+alt+o",
  lockField: "alt+l",
  toggleFieldError: "ctrl+e",
  toggleFieldInfo: "ctrl+i",
  toggleSectionInfo: "ctrl+shift+i",
  searchInPrevSession: "ctrl+alt+space",
  searchInAllSessions: "ctrl+alt+shift+space",
  searchSectionHistory: "ctrl+alt+space/f3",
  toggleContinueWithSectionMode: "ctrl+alt+d",
  editFieldExpr: "alt+e",
  templateDropdown: "ctrl+shift+space/f4",
  increaseSectionPriority: "ctrl++",
  decreaseSectionPriority: "ctrl+-",
  editSectionComment: "ctrl+m",
  setSectionToMaskPanel: "ctrl+shift+f",
  contextMenu: "ctrl+shift+m",
  disableMinorFieldHandling: "ctrl+alt+m",
  recalcField: "ctrl+=",
  openActionDropdown: "ctrl+shift+a",
  fieldEditor: "ctrl+space/f2",
  space: "space",
  focusNext: "↓",
  focusPrev: "↑",
  arrowLeft: "←",
  arrowRight: "→",
  esc: "esc",
  enter: "enter",
  newLine: "enter",
  textBold: "ctrl+b",
  textItalic: "ctrl+i",
  textUnderline: "ctrl+u",
  insertTemplateAsText: "shift+enter",
};

/**
 * Names must be distinct across the groups: with a repeated name the group spread later wins
 * silently, and the earlier combination is lost. Repeated combinations do no such harm, since they
 * are only values.
 */
export const hotkeyMap = {
  ...pages,
  ...patientPage,
  ...history,
  ...calendar,
  ...waitingRoom,
  ...searchBar,
  ...menus,
  ...dialogsAndFiles,
  ...editor,
} as const;
/**
 * Derived from the map, so removing or renaming a key makes the compiler point out rows of the
 * editor's table that still use the old name.
 */
export type HotkeyName = keyof typeof hotkeyMap;
export default hotkeyMap;
