/** What the pages of templates and masks do alike: they open and save by themselves, delete, and ask before a loss. */
import { computed, nextTick, onBeforeUnmount, onMounted, type ShallowRef, shallowRef } from "vue";
import { createCbNavigateTo } from "../../commands/callbacks.ts";
import { router } from "../../commands/router.ts";
import { blurActiveElement, flushEditors } from "../../commands/ui-helpers.ts";
import { Store } from "../../features/store-adaptor.ts";
import { dialogActive } from "../../libs/dialogs.ts";
import { afterSearch, publish, subscribe } from "../../libs/events.ts";
import { prompt } from "../../libs/prompt.ts";
import { errorMessages } from "../../libs/shared-validation-rules.ts";
import { guardUnsaved } from "../../libs/unsaved.ts";
import { type SpeedDialItem, sagaSetSpeedDialItems } from "../../reducers/app.ts";
import { redSearchSaveUi, selSearchIsOpen } from "../../reducers/search.ts";
import type { LocalStore } from "../../sagas/apis/local-store.ts";
import type { EditorMulti } from "../components/editor-multi.ts";
import { dispatch } from "../elements/use-store.ts";
import { type DocumentForm, StoredDocument, type TitledDocument } from "./stored-document.ts";

export interface DocumentPage<T extends TitledDocument> {
  route: string;
  /** "Vzor", "Masku": what could not be saved. */
  name: string;
  store: LocalStore<T>;
  /** The id that the address names; none for a new one. */
  id: string | undefined;
  /** What a new one begins with. */
  blank: () => Partial<T>;
  form: DocumentForm<T>;
  /** Without a title, nothing is saved. */
  fields: { title: string };
  deletedEvent: string;
  deleteQuestion: string;
  /** The page's own actions, offered for what is stored. */
  actions?: readonly SpeedDialItem[];
  root: Readonly<ShallowRef<HTMLElement | null>>;
  editor: Readonly<ShallowRef<{ editor: EditorMulti; root: HTMLElement | null } | null>>;
}

/** What the search bar has found may no longer hold. Whoever is searching just now keeps it. */
function forgetResults(): void {
  if (!selSearchIsOpen(Store.instance.getState())) dispatch(redSearchSaveUi({ clear: true }));
}

export function useDocumentPage<T extends TitledDocument>(page: DocumentPage<T>) {
  const { store, fields, root, editor } = page;
  const isNew = !page.id || page.id === "new";
  const state = shallowRef<"loading" | "ready" | "missing">("loading");

  // An empty form is not blamed before somebody has left it.
  const isTitleAsked = shallowRef(false);
  const titleError = computed(() =>
    isTitleAsked.value && !fields.title.trim() ? errorMessages.required : undefined,
  );

  const edited = new StoredDocument<T>(store, page.name, page.form, () => {
    forgetResults();
    refresh();
  });

  // Deleting

  async function remove(): Promise<void> {
    blurActiveElement();
    const { wasCancelled } = await prompt({ body: page.deleteQuestion, focusCancel: true });
    if (wasCancelled || !edited.id || !(await edited.remove())) return;
    publish(page.deletedEvent, edited.id);
    forgetResults();
  }
  /** Here, or from the search results. */
  function onDeleted(id: string): void {
    if (id !== edited.id) return;
    edited.isDeleted = true;
    createCbNavigateTo(page.route)();
  }

  const isStored = (): boolean => edited.id !== undefined && !edited.isDeleted;
  const items: SpeedDialItem[] = [
    { label: "Zmazať", icon: "delete", style: "critical", action: () => void remove() },
    ...(page.actions ?? []),
  ].map((item) => ({ ...item, isAvailable: isStored }));
  const refresh = (): void => dispatch(sagaSetSpeedDialItems({ items: [...items] }));

  // Opening

  const listening = new AbortController();
  async function open(): Promise<void> {
    const stored = isNew
      ? undefined
      : await store.getById(page.id as string).catch((error) => console.debug(error));
    // The user has gone on already.
    if (listening.signal.aborted) return;
    if (!isNew && !stored) {
      state.value = "missing";
      return;
    }
    page.form.show(stored ?? page.blank());
    edited.begin(stored ?? undefined);
    state.value = "ready";
    refresh();
    await nextTick();
    focusFirst();
  }
  function focusFirst(): void {
    const inputs = [
      ...(root.value?.querySelectorAll<HTMLInputElement>(".document-fields .input:enabled") ?? []),
    ];
    const isWritable = editor.value?.root?.querySelector("[contenteditable=true]");
    const input = isNew ? inputs.find(({ value }) => !value) : isWritable ? undefined : inputs[0];
    if (input) input.focus();
    else editor.value?.editor.focus();
  }

  /** Back from the search bar, whoever was in a field goes on there. */
  let last: HTMLElement | null = null;
  function returnFromSearch(): void {
    if (dialogActive()) return;
    if (last?.isConnected && !last.isContentEditable) last.focus();
    else editor.value?.editor.focus();
  }

  const stops: (() => void)[] = [];
  onMounted(() => {
    const { signal } = listening;
    const text = editor.value?.root;
    const element = root.value;
    if (!element || !text) return;
    const on = (target: EventTarget, name: string, listener: (event: Event) => void): void =>
      target.addEventListener(name, listener, { signal });
    on(text, "blur", () => {
      isTitleAsked.value = true;
      void edited.save();
    });
    on(element, "input", () => edited.touch());
    on(element, "focusin", ({ target }) => {
      last = target as HTMLElement;
    });
    const changes = new MutationObserver(() => edited.touch());
    changes.observe(text, { subtree: true, childList: true, characterData: true, attributes: true });
    const leave = async (): Promise<boolean> => {
      flushEditors();
      const mayLeave = await edited.mayLeave();
      if (!mayLeave && !fields.title.trim()) element.querySelector<HTMLElement>("[name=title]")?.focus();
      return mayLeave;
    };
    stops.push(
      () => changes.disconnect(),
      guardUnsaved(() => edited.isAtRisk),
      router.addStep(leave, { isFirst: true }),
      subscribe(page.deletedEvent, onDeleted),
      afterSearch(returnFromSearch),
    );
    void open();
  });
  // Before the editor loses the focus for the last time: what is not saved by now is not meant to be.
  onBeforeUnmount(() => {
    listening.abort();
    for (const stop of stops) stop();
    edited.end();
  });
  return { state, titleError, edited };
}
