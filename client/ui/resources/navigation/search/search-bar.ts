/**
 * The search bar behind its template. It follows the search slice and writes its own state back there; what can be done
 * with results stands in `result-actions.ts`.
 */
import { nextTick, shallowReactive } from "vue";
import { removeAccents } from "../../../../../shared/remove-accents.ts";
import { currentPrintKeys, type PrintKeys, presentKeys } from "../../../commands/current-data-for-print.ts";
import { isKeyOfResults } from "../../../commands/search/index.ts";
import {
  actionDropdownActive,
  checkSpeedDialHotkeys,
  qzDispatchUiMessage,
} from "../../../commands/ui-helpers.ts";
import { hotkeyMap } from "../../../configs/hotkey-map.ts";
import { Store } from "../../../features/store-adaptor.ts";
import { endComposition } from "../../../libs/composed-sign.ts";
import {
  EDITOR_FIELD_ACTION,
  EVENT_SEARCH_BLUR,
  EVENT_SEARCH_RESULT_SELECTED,
  publish,
} from "../../../libs/events.ts";
import { forgetFocus } from "../../../libs/focus.ts";
import {
  clickFirst,
  dropSentence,
  givenUp,
  goalOf,
  holdKeys,
  holdUntilEnd,
  pasteFirst,
  pressFirst,
} from "../../../libs/key-line.ts";
import { matchesKey } from "../../../libs/keys.ts";
import { aSpeedDial, searchbarSpeedDialPath, statusBarMessage } from "../../../reducers/app.ts";
import {
  FOCUS_SELECT,
  getEnrichableItemIds,
  isSameLine,
  redSearchProcessed,
  redSearchSaveUi,
  type SearchItem,
  type SearchState,
  STATUS_EMITTED,
  STATUS_RESPONDED,
  sagaEnrichSearchResults,
  sagaSearchEmit,
  selSearchState,
} from "../../../reducers/search.ts";
import { actionDropdown } from "../../components/action-dropdown.ts";
import { ResultActions } from "./result-actions.ts";

/** What the bar needs of its elements. */
export interface SearchBarView {
  editor: {
    focus(): void;
    blur(): void;
    select(): void;
    selectWords(): void;
    isEditorDropdownOpen(): boolean;
    closeEditorDropdownAndMoveCarretToTheEnd(): void;
  };
  hasFocus(): boolean;
  /** Where menus open: at the line, at its button, at a row's button. */
  lineElement(): Element | undefined;
  createElement(): Element | undefined;
  menuElement(index: number): Element | undefined;
  showRow(index: number): void;
  isSpeedDialOpen(): boolean;
}

const plain = (text: string): string => text.replaceAll("\u00a0", " ");

const plainWords = (text = ""): string => removeAccents(plain(text)).trim().toLowerCase();
const holdsWords = (text: string, words: string): boolean =>
  words.split(/\s+/).every((word) => text.includes(word));

/** A print that was found for another patient or record than the one that is open now. */
function isOfOthers({ _keys }: SearchItem): boolean {
  if (!_keys) return false;
  const [found, open] = [presentKeys(_keys as PrintKeys), currentPrintKeys()];
  return found.patientKey !== open.patientKey || found.sessionKey !== open.sessionKey;
}

/** A print is known by its title. */
const rowId = ({ itemId, displayName }: SearchItem): string | undefined => itemId ?? displayName;

const pageLength = 10;
const tooMany = "Našli sme priveľa výsledkov, upresnite vyhľadávaný výraz.";
type SaveUi = Parameters<typeof redSearchSaveUi>[0];

export class SearchBar {
  readonly state = shallowReactive({
    query: "",
    isOpen: false,
    isLoading: false,
    focusedIndex: 0,
    items: [] as readonly SearchItem[],
    selectedIds: [] as readonly string[],
    info: [] as readonly string[],
    canEnrich: false,
    /** A field waits for one of the results. */
    hasToken: false,
  });
  readonly actions: ResultActions = new ResultActions(this);
  private readonly store = Store.instance;
  private slice: SearchState | undefined;
  private heldToken: unknown = null;
  /** Something was typed since the last answer, or the server could give none. */
  private isUnanswered = false;
  /** The bar focuses its own line; that doesn't open it. */
  private isFocusing = false;
  /** Typing replaces the line. */
  private isLineSelected = false;
  private openedWith = "";
  /** Where the focus came from. */
  private opener: HTMLElement | null = null;
  /** A key that was pressed before the line's rows were there. It counts when nothing else is found. */
  private early: { deed: () => void; isEnter: boolean; seen: string | undefined } | undefined;
  /** The keys wait for what is found; `isFollowed` when the search itself says what follows. */
  private awaited: { end: ReturnType<typeof holdUntilEnd>; isFollowed: boolean } | undefined;
  /** The row that was highlighted last, before the line was searched anew. */
  private seen: string | undefined;
  /** The row that the user went to since the line was typed. */
  private walkedTo: string | undefined;
  private stop = (): void => {};
  view!: SearchBarView;

  attach(view: SearchBarView): void {
    this.view = view;
    this.stop = this.store.subscribe(() => this.follow());
    this.follow();
  }
  detach(): void {
    this.stop();
  }

  /** Other parts read these through the register of view models. */
  get query(): string {
    return this.state.query;
  }
  get token(): unknown {
    return this.heldToken;
  }
  set token(token: unknown) {
    this.heldToken = token;
    this.state.hasToken = Boolean(token);
  }

  get focusedItem(): SearchItem | undefined {
    return this.state.items[this.state.focusedIndex];
  }
  /**
   * The line has changed since the shown rows were found: they are another patient's, another drug's. One that says the
   * same again may find somebody who came since.
   */
  get isOutdated(): boolean {
    return this.isUnanswered || !isSameLine(this.state.query, this.slice?.get("query") ?? "");
  }

  saveUi(payload: SaveUi): void {
    this.store.dispatch(redSearchSaveUi(payload));
  }

  // Following the store. Every dispatch runs this again, so all is taken over before the first one.

  private follow(): void {
    const slice = selSearchState(this.store.getState());
    const old = this.slice;
    if (slice === old) return;
    this.slice = slice;
    const { state } = this;
    const hasChanged = (key: "query" | "results" | "selectedIds" | "error" | "focusedIndex"): boolean =>
      slice.get(key) !== old?.get(key);
    const isResponse = slice.get("status") === STATUS_RESPONDED;
    const writeBack: { -readonly [K in keyof SaveUi]: SaveUi[K] } = {};
    const later: (() => void)[] = [];

    if (slice.get("token")) {
      this.token = slice.get("token");
      writeBack.token = null;
    } else if (slice.get("token") === false) this.token = null;

    state.isLoading = slice.get("status") === STATUS_EMITTED;
    if (isResponse || hasChanged("focusedIndex")) state.focusedIndex = slice.get("focusedIndex");
    if (hasChanged("query") && !isSameLine(slice.get("query"), state.query)) {
      state.query = slice.get("query");
      this.isUnanswered = false;
      this.walkedTo = undefined;
    }
    if (slice.get("focusEditor")) {
      this.focusLine(slice.get("focusEditor") === FOCUS_SELECT);
      writeBack.focusEditor = false;
    }
    if (hasChanged("results")) {
      if (state.isOpen) this.seen = this.seenRow();
      state.items = slice.get("results");
      if (isResponse && slice.get("selectedIds").length) writeBack.selectedIds = [];
      // The same rows, found again: the next key is meant for the one that the user sees chosen.
      const again = isResponse ? state.items.findIndex((item) => rowId(item) === this.walkedTo) : -1;
      if (this.walkedTo && again >= 0) state.focusedIndex = again;
    }
    if (hasChanged("selectedIds")) {
      state.selectedIds = slice.get("selectedIds");
      later.push(() => this.actions.refreshSpeeddial(state.selectedIds));
    }
    const isCut = !slice.get("resultsAll") && slice.get("sources").some(({ all }) => all === false);
    state.info = isCut ? [...slice.get("queryInfo"), tooMany] : slice.get("queryInfo");

    const error = slice.get("error");
    if (error && hasChanged("error")) later.push(() => this.say(error));
    else if (!error && old?.get("error")) later.push(() => this.say());

    if (this.awaited && !this.early) {
      const isFollowed = typeof slice.get("follow") === "string";
      // Another search has taken its place, and nobody answers it any more.
      if (this.awaited.isFollowed && !isFollowed && !isResponse) this.leaveWaiting();
      else this.awaited.isFollowed ||= isFollowed;
    }

    const wasOpen = state.isOpen;
    state.isOpen = slice.get("isOpen");
    if (isResponse) this.takeResponse(slice, later);
    else if (state.isLoading) state.canEnrich = false;

    if (wasOpen && !state.isOpen) {
      // A field that waits no longer would get whatever is found next.
      this.token = null;
      Object.assign(writeBack, { token: null, context: null, contextParams: null, selectedIds: [] });
      later.push(() => this.onClosed());
    }
    if (!wasOpen && state.isOpen) later.push(() => this.onOpened());

    if (Object.keys(writeBack).length) this.saveUi(writeBack);
    for (const step of later) step();
  }

  private say(text?: string): void {
    this.store.dispatch(statusBarMessage(text ? { message: { text } } : undefined));
  }

  private takeResponse(slice: SearchState, later: (() => void)[]): void {
    const [item, ...others] = slice.get("results");
    const follow = slice.get("follow");
    const isSpecial = item?.classId === "special";
    this.state.canEnrich = getEnrichableItemIds(slice.get("results"), "pacient").length > 0;
    // Processed first: the same answer must not be taken twice.
    later.unshift(() => this.store.dispatch(redSearchProcessed()));
    const { early, awaited } = this;
    this.early = undefined;
    this.awaited = undefined;
    const meant = early && (this.rowMeant() ?? this.rowSeen(early.seen));
    const { sentence } = this;
    // The next Enter asks again: the server may be back by then. Words for the record need no answer.
    this.isUnanswered = slice.get("hasFailed") && !item && sentence === undefined;
    const isSentence = early?.isEnter && sentence !== undefined;
    if (typeof follow === "string" && item && others.length === 0) {
      const params = slice.get("followParams");
      setTimeout(() => {
        // A key may have come before this turn.
        const isForField = this.token && !isSpecial;
        const isLeft = isForField || !isSameLine(slice.get("query"), this.state.query);
        const goal = isLeft
          ? undefined
          : goalOf(() => this.actions.execute(follow, item, params, !isSpecial));
        awaited?.end(goal);
      });
    } else if (early && meant && this.isWanted(early, meant)) {
      setTimeout(() => {
        if (!this.isOutdated) this.moveTo(this.state.items.indexOf(meant));
        awaited?.end(this.isOutdated ? undefined : goalOf(early.deed));
      });
    } else if (isSentence) setTimeout(() => awaited?.end(this.writeDown(sentence)));
    else {
      awaited?.end();
      // The line keeps its words, and the next Enter takes what he sees by then.
      if (early?.isEnter && (!item || this.isOfHistory || this.isWanted(early, item))) dropSentence();
    }
    const hasSearched = slice.get("query").trim() && slice.get("sources").length > 0 && !slice.get("error");
    const isWaited = this.state.isOpen || typeof follow === "string";
    if (follow !== false && !item && hasSearched && isWaited && !isSentence) {
      const text = `Nenašli sa žiadne výsledky.${sentence ? " Enter zapíše text do vyšetrenia." : ""}`;
      later.push(() => qzDispatchUiMessage({ id: "search-empty", text, autoremove: 3000 }));
    }
  }

  /** Of the section that is being written. */
  private get isOfHistory(): boolean {
    return this.slice?.get("context") === "section-history-search";
  }

  /**
   * "S: boli ho hrdlo": the colon has opened the history of that section, and the words behind it are for the record.
   * Who opens it with its own key only searches. Who cancels a prescription by its barcode may have deleted the visit
   * that had it.
   */
  private get wordsForRecord(): string | undefined {
    const words = /^\s*@zz t=s s=\S+\s+(\S.*)$/.exec(plain(this.state.query))?.[1]?.trim();
    const isBarcode =
      this.slice?.get("context") === "prescription-to-cancel" && /^\d{10,}$/.test(words ?? "");
    // The line keeps what it was closed with. Opened anew, by then perhaps for the next patient, it says nothing more.
    const isTyped =
      this.isOfHistory && this.slice?.get("takesWords") && !isSameLine(this.state.query, this.openedWith);
    return isTyped || isBarcode ? words : undefined;
  }

  /** An earlier text is found by any one of them; who means that text names nothing else. */
  private get sentence(): string | undefined {
    const { wordsForRecord } = this;
    const words = plainWords(wordsForRecord?.replace(/[^\p{L}\d]+/gu, " "));
    const isKnown = this.state.items.some(({ displayName }) => holdsWords(plainWords(displayName), words));
    return isKnown ? undefined : wordsForRecord;
  }

  private writeDown(sentence: string): ReturnType<typeof goalOf> {
    pasteFirst(sentence);
    return goalOf(() => this.uiDeactivate(true));
  }

  /**
   * Who goes on elsewhere has ended his sentence: what was typed for the record stays there, also when an earlier text
   * says the same. The name of a drug or a diagnosis has only looked for an earlier one.
   */
  private get unwritten(): string | undefined {
    if (!this.isOfHistory) return undefined;
    const field = this.opener?.querySelector("section._shown > [data-name]");
    return field?.matches("[class*=FieldSearch]") ? undefined : this.wordsForRecord;
  }

  /** Before a click beside the bar. False when nothing stands here for the record. */
  writeBefore(click: () => void): boolean {
    const { unwritten } = this;
    if (!unwritten) return false;
    void holdKeys(() => {
      clickFirst(click);
      return this.writeDown(unwritten);
    });
    return true;
  }

  /**
   * The next patient, a print, the end of the visit, or a new line in it: none of them is for this line, and all end the
   * sentence that stands here. A new line also leaves a history, and a field that was only next behind the last Enter.
   */
  private endsSentence(event: KeyboardEvent): boolean {
    const { key, ctrlKey, altKey } = event;
    const isCommand = altKey ? !ctrlKey && /^[b-z]$/i.test(key) : /^F([14-9]|1\d)$/.test(key);
    if (!isCommand && !matchesKey(event, "ctrl+p")) return false;
    if (this.unwritten !== undefined) return true;
    const isEmpty = !plain(this.state.query)
      .replace(/(^|\s)(@|\w+=)\S+/g, "")
      .trim();
    const isLeft = this.isOfHistory || (isEmpty && Boolean(this.token));
    return matchesKey(event, "f1") && isLeft && this.opener?.matches(".dekurz") === true;
  }

  private leaveWith(event: KeyboardEvent): void {
    void holdKeys(() => {
      pressFirst(event);
      const { unwritten } = this;
      return unwritten ? this.writeDown(unwritten) : goalOf(() => this.uiDeactivate(true));
    });
  }

  /**
   * The only row, or that with the typed code: "62" is meant, though 620 was found, too. Prints go by their titles: the
   * whole of it, its beginning, or words that stand together in no other one.
   */
  private rowMeant(): SearchItem | undefined {
    const { items, query } = this.state;
    if (items.length === 1) return items[0];
    const words = plainWords(query.replace(/@\S*/g, ""));
    if (!words) return undefined;
    const nearness = items.map(({ classId, disabled, displayCode1, displayName }) => {
      if (classId !== "print") return Number(plainWords(displayCode1) === words);
      const title = disabled ? "" : plainWords(displayName);
      return Number(holdsWords(title, words)) + Number(title.startsWith(words)) + Number(title === words);
    });
    const nearest = Math.max(...nearness);
    const place = nearness.indexOf(nearest);
    return nearest > 0 && place === nearness.lastIndexOf(nearest) ? items[place] : undefined;
  }

  /** What the field offers by itself, before anything is named, is no answer to the words that follow. */
  private seenRow(): string | undefined {
    const { focusedItem: item } = this;
    if (item?.["expandHistory"]) return undefined;
    return item ? rowId(item) : this.seen;
  }

  /** For a field: the row that was highlighted, if it is that again. One that isn't was not meant. */
  private rowSeen(seen: string | undefined): SearchItem | undefined {
    const { focusedItem: item } = this;
    return this.token && item && seen !== undefined && rowId(item) === seen ? item : undefined;
  }

  /** Enter behind the words of a template or a mask only asks for the list at once. */
  private isWanted({ isEnter }: { isEnter: boolean }, { classId }: SearchItem): boolean {
    return !isEnter || Boolean(this.token) || classId === "pacient" || classId === "print";
  }

  private onOpened(): void {
    this.openedWith = this.state.query;
    if (!this.view.hasFocus()) this.opener = document.activeElement as HTMLElement | null;
    // What opened the bar may search by itself.
    setTimeout(() => {
      const { isOpen, isLoading, items, info, query } = this.state;
      const isEmpty = items.length === 0 && info.length === 0 && query.trim() !== "";
      const isStale = items.some(isOfOthers);
      if (isOpen && !isLoading && (isEmpty || isStale)) this.search(isStale);
    });
    this.moveTo(this.state.focusedIndex);
  }

  private onClosed(): void {
    if (this.early) this.leaveWaiting();
    this.walkedTo = undefined;
    this.seen = undefined;
    actionDropdown.closeDropdown();
    endComposition();
    if (this.view.hasFocus()) this.view.editor.blur();
    forgetFocus();
  }

  // The line

  /** Once the line shows its new text, and before the next key: that one is written here already. */
  focusLine(select = false): void {
    this.isLineSelected = select;
    void nextTick().then(() => this.takeFocus());
  }

  /** Also when something else took the focus by itself. */
  takeFocus(): void {
    this.isFocusing = true;
    if (this.isLineSelected) this.view.editor.select();
    else this.view.editor.focus();
    setTimeout(() => {
      this.isFocusing = false;
    });
  }

  onLineFocus(from: EventTarget | null): void {
    if (this.state.isOpen || this.isFocusing) return;
    this.opener = from as HTMLElement | null;
    // Nobody adds to what he has looked for before.
    this.saveUi({ isOpen: true, focusEditor: FOCUS_SELECT });
  }

  search(rerun = false): void {
    const { query, focusedIndex } = this.state;
    this.store.dispatch(sagaSearchEmit({ query, focusedIndex, ...(rerun ? { rerun } : {}) }));
  }

  /**
   * The next keys are meant for what the search finds: they wait until that is there, or clearly isn't. Escape ends
   * that, when it lasts too long.
   */
  hold(): void {
    this.leaveWaiting();
    const own = { end: holdUntilEnd(), isFollowed: false };
    this.awaited = own;
    void givenUp().then(() => {
      if (this.awaited !== own) return;
      this.saveUi({ follow: false });
      this.leaveWaiting();
    });
  }

  private leaveWaiting(): void {
    this.early = undefined;
    this.awaited?.end();
    this.awaited = undefined;
  }

  /**
   * What was named in so many letters that nothing else is meant need not be waited for: the patient opens, the print
   * is printed.
   */
  private runWhenFound(deed: () => void, isEnter: boolean): void {
    this.hold();
    this.early = { deed, isEnter, seen: this.seenRow() };
    // Prints are listed in this window, at once.
    if (this.isOutdated || /^\s*@tlac\s/i.test(this.state.query)) this.search(true);
  }

  onTyped(text: string): void {
    const old = this.state.query;
    this.isLineSelected = false;
    this.leaveWaiting();
    this.walkedTo = undefined;
    this.state.query = text;
    if (plain(text) === plain(old)) return;
    this.isUnanswered ||= !isSameLine(text, old);
    if (text.trim()) this.search();
    else this.store.dispatch(sagaSearchEmit({ query: text, focusedIndex: 0, results: [] }));
  }

  enrich(): void {
    if (!this.state.canEnrich) return;
    this.state.canEnrich = false;
    this.store.dispatch(sagaEnrichSearchResults());
  }

  // The rows

  private moveTo(index: number): void {
    const last = this.state.items.length - 1;
    this.state.focusedIndex = index < 0 ? Math.max(0, last) : index > last ? 0 : index;
    this.view.showRow(this.state.focusedIndex);
  }

  private walkTo(index: number): void {
    this.moveTo(index);
    this.walkedTo = this.focusedItem && rowId(this.focusedItem);
  }

  focusItem(delta: number): void {
    this.walkTo(this.state.focusedIndex + delta);
  }

  private focusPage(delta: number): void {
    const last = this.state.items.length - 1;
    this.walkTo(Math.max(0, Math.min(last, this.state.focusedIndex + delta)));
  }

  clickItem(index: number): void {
    actionDropdown.closeDropdown();
    this.walkTo(index);
  }

  toggleSelection(index = this.state.focusedIndex): void {
    const item = this.state.items[index];
    if (!item?.itemId || item.disabled) return;
    const { selectedIds, focusedIndex } = this.state;
    const others = selectedIds.filter((id) => id !== item.itemId);
    const isSelected = others.length < selectedIds.length;
    this.saveUi({ selectedIds: isSelected ? others : [...selectedIds, item.itemId], focusedIndex });
  }

  clearSelection(): void {
    this.saveUi({ selectedIds: [], focusedIndex: this.state.focusedIndex });
  }

  // Leaving

  /** The field that opened the bar gets the result. */
  doItemSelected(index = this.state.focusedIndex): void {
    const item = this.state.items[index];
    if (!item || item.disabled) return;
    this.moveTo(index);
    this.answer(item);
    this.close();
  }

  private answer(item: SearchItem | null): void {
    const { token } = this;
    this.token = null;
    if (!token) publish(EVENT_SEARCH_BLUR);
    else {
      // Prints carry functions, which no field could keep.
      const copy = item && JSON.parse(JSON.stringify(item));
      publish(EVENT_SEARCH_RESULT_SELECTED, { token, item: copy, ...(item ? { cachedItem: item } : {}) });
    }
  }

  /** Whoever is still being looked for is no longer meant: he would open over what is written by then. */
  private close(): void {
    const isFollowed = typeof this.slice?.get("follow") === "string";
    const { focusedIndex } = this.state;
    this.saveUi({ focusedIndex, isOpen: false, ...(isFollowed ? { follow: false } : {}) });
  }

  /** A waiting field learns that it gets nothing; else, with `leave`, the page takes the focus back. */
  uiDeactivate(leave: boolean): void {
    const { opener } = this;
    if (this.token || leave) this.answer(null);
    this.close();
    // Pages that know where the focus belongs take it at the next turn.
    setTimeout(() => {
      const isFree = !document.activeElement || document.activeElement === document.body;
      if (leave && isFree && opener?.isConnected) opener.focus();
    }, 20);
  }

  // Keys

  onKeydown(event: KeyboardEvent): void {
    if (!this.state.isOpen) return;
    const is = (name: keyof typeof hotkeyMap): boolean => matchesKey(event, hotkeyMap[name]);
    if (this.view.editor.isEditorDropdownOpen()) {
      if (!is("sbCloseEditorDropDownAndMoveCarretToEnd")) return;
      this.view.editor.closeEditorDropdownAndMoveCarretToTheEnd();
    } else if (actionDropdownActive() || this.view.isSpeedDialOpen() || !this.handleKey(event, is)) return;
    event.preventDefault();
    event.stopPropagation();
  }

  private isForRow(event: KeyboardEvent, is: (name: keyof typeof hotkeyMap) => boolean): boolean {
    // Nobody deletes what he has not seen: until then that key takes a word out of the line.
    const isOfAction = !is("delete") && isKeyOfResults(event, this.state.query);
    return isOfAction || is("sbShowAllActions") || is("sbSelectItem");
  }

  private handleKey(event: KeyboardEvent, is: (name: keyof typeof hotkeyMap) => boolean): boolean {
    const isSelecting = this.state.selectedIds.length > 0;
    const hasRow = this.focusedItem !== undefined;
    const isEnter = is("sbSelectFocusedItem") || is("sbDefaultAction");
    const { sentence } = this;
    // The rows don't belong to what the line says by now, or are still to come.
    const isEarly = this.isOutdated || (this.state.isLoading && !hasRow);
    if (this.endsSentence(event)) this.leaveWith(event);
    else if (isEarly && (isEnter || this.isForRow(event, is)))
      this.runWhenFound(() => this.handleKey(event, is), isEnter);
    else if (is("sbEnrichResults")) this.enrich();
    else if (is("sbCreateShowOptions")) this.actions.showCreateOptions();
    else if (is("sbCreateNew")) this.actions.onCreateItem(event, false);
    else if (is("sbCreateNewAlt")) this.actions.onCreateItem(event, true);
    else if (is("sbSelectFocusedItem") && hasRow && this.token) this.doItemSelected();
    else if (isEnter && !hasRow && sentence) void holdKeys(() => this.writeDown(sentence));
    // The field's scopes are not what he wants to name anew.
    else if (this.token && matchesKey(event, "ctrl+a")) this.view.editor.selectWords();
    else if (is("sbDeactivate")) this.uiDeactivate(true);
    else if (is("sbMoveUp")) this.focusItem(-1);
    else if (is("sbMoveDown")) this.focusItem(1);
    else if (is("sbMovePageUp")) this.focusPage(-pageLength);
    else if (is("sbMovePageDown")) this.focusPage(pageLength);
    else if (is("sbGotoFirst")) this.walkTo(0);
    else if (is("sbGotoLast")) this.walkTo(this.state.items.length - 1);
    else if (is("sbSelectItem")) this.toggleSelection();
    else if (is("searchSectionHistory")) {
      publish(EDITOR_FIELD_ACTION, { executeOnOpenerField: true, data: { action: "search_history" } });
    } else if (isSelecting) {
      const items = aSpeedDial.getItems(this.store.getState(), searchbarSpeedDialPath);
      return checkSpeedDialHotkeys(event, items) ?? false;
    } else if (this.isOutdated) return false;
    else if (is("sbShowAllActions")) this.actions.showAllActions();
    else if (is("sbDefaultAction")) this.actions.executeDefaultAction();
    else return this.actions.handleKeyOfItemsActions(event);
    return true;
  }
}
