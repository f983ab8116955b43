/** The live television view: groups, stations and a preview. The first thing a viewer sees. */

import { runInTurns } from '../../services/channels/page-turns';
import { ALL_CHANNELS } from '../../services/playlist/channel';
import { cachedChannelVersionGroups, prepareChannelVersions } from '../../services/stations/station-versions';
import { StorageService } from '../../services/storage/storage-service';
import { nextTurn } from '../../services/timing/next-turn';
import type { AppView } from '../app/app-view';
import type { KeyAction, KeyDetail } from '../toolkit/key-action';
import { SpatialNavigator } from '../toolkit/spatial-navigator';
import { ListContents } from './list-contents';
import { type CreateListEditor, type ListEditor, NO_EDITOR } from './list-editor';
import { ListFocus } from './list-focus';
import { handleListKey, type ListKeysContext } from './list-keys';
import { ListView } from './list-view';
import { LiveActions } from './live-actions';
import { LivePreview, type SelectChannel } from './live-preview';
import type { LiveScope } from './live-scope';
import { listenToPointer } from './pointer-events';

export type { PlaybackMode, SelectChannel } from './live-preview';

const nothing = () => {};

export class ChannelList implements AppView {
  readonly ownsColourKeys = true;
  private readonly navigator: SpatialNavigator;
  private readonly editor: ListEditor;
  private readonly contents: ListContents;
  private readonly preview: LivePreview;
  private readonly actions: LiveActions;
  private readonly view: ListView;
  private readonly focus: ListFocus;
  private readonly keys: ListKeysContext;
  /** The source the viewer wants next, while its stations are built. */
  private nextPlaylist: string | null = null;
  /** Other channels are there than those on the screen. */
  private isOutdated = false;

  constructor(
    private readonly container: HTMLElement,
    onChannelSelect: SelectChannel,
    onChannelsChanged: () => void = nothing,
    onEpgMappingChanged: () => void = nothing,
    onEpgOffsetChanged: () => void = nothing,
    onStopPreview: () => void = nothing,
    onPreviewLayout: () => void = nothing,
    onReload: () => void = nothing,
    createEditor: CreateListEditor = () => NO_EDITOR,
  ) {
    const render = (full?: boolean) => this.render(full);
    const navigator = new SpatialNavigator(container, (element) => this.onFocusChange(element));
    const editor = createEditor(container, navigator, {
      render,
      moveListFocus: (delta) => this.focus.moveVirtualFocus(delta),
      onChannelsChanged,
      onEpgMappingChanged,
      onEpgOffsetChanged,
      getCurrentGroup: () => this.contents.currentGroup,
      getCurrentPlaylist: () => this.contents.currentPlaylist,
      showGroup: (id) => this.unfoldGroup(id),
      collapseGroup: (id) => this.foldGroup(id),
      groupFold: (id) => this.contents.foldOf(id),
      setLocation: (group, playlist) => this.setLocation(group, playlist),
    });
    const contents = new ListContents(editor);
    const preview = new LivePreview({ contents, render, play: onChannelSelect, stop: onStopPreview });
    const actions = new LiveActions({
      editor,
      preview,
      render,
      showChanges: () => this.showChanges(),
      showGroup: (id) => this.switchGroup(id),
      enterEditMode: () => this.enterEditMode(),
      focusedChannel: () => this.focus.focusedChannel,
      focusGroupColumn: () => this.focus.focusGroupColumn(),
      focusActionColumn: () => this.focus.focusActionColumn(),
      onChannelsChanged,
      onReload,
    });
    const view = new ListView({ container, navigator, editor, contents, preview, actions, onPreviewLayout });
    const { rail, channels } = view;
    this.navigator = navigator;
    this.editor = editor;
    this.contents = contents;
    this.preview = preview;
    this.actions = actions;
    this.view = view;
    this.focus = new ListFocus({ container, navigator, contents, preview, actions, rail, channels, render });
    this.keys = {
      navigator,
      contents,
      editor,
      preview,
      actions,
      focus: this.focus,
      selectGroup: (id) => this.selectGroup(id),
      selectPlaylist: (id) => void this.switchPlaylist(id),
      toggleCategoryView: () => this.toggleCategoryView(),
    };
    this.listen();
  }

  /** True while channels are edited or favourites managed. */
  get isEditing(): boolean {
    return this.contents.isRaw;
  }

  get versionPickerVisible(): boolean {
    return this.preview.picker.visible;
  }

  /** Draws the view. `full` after changes of state; false after scrolling, focus moves and preview changes. */
  render(full = true): void {
    const isOutdated = this.isOutdated;
    this.isOutdated = false;
    this.view.draw(full || isOutdated);
  }

  /** Does the long work for the next drawing of a changed channel list, while the page goes on. */
  async prepare(): Promise<void> {
    await prepareChannelVersions(this.contents.currentPlaylist);
    await runInTurns(this.contents.prepare());
  }

  /** Draws a changed channel list as soon as that is easy. A key that comes before can't wait. */
  async showChanges(): Promise<void> {
    this.isOutdated = true;
    await nextTurn(); // the change itself has just held the page
    await this.prepare();
    if (this.isOutdated) this.render();
  }

  // Keys and focus

  /** False when the action is left to the application: an unused "up" leads to the tab bar. */
  handleAction(action: KeyAction, detail?: KeyDetail): boolean {
    if (this.isOutdated) this.render(); // a row stands for another station now
    if (this.actions.handleAction(action)) return true;
    if (this.preview.picker.handleAction(action) || this.editor.handleAction(action)) return true;
    return handleListKey(this.keys, action, detail);
  }

  /** Closes the innermost open layer; false when nothing was open. */
  handleBack(): boolean {
    if (this.actions.handleBack() || this.preview.picker.handleAction('back')) return true;
    if (!this.preview.stopMiniPreview()) return this.editor.handleBack();
    this.render(false);
    return true;
  }

  /** Closes every question of the list without an answer. */
  dismissPrompt(): void {
    this.actions.dismissPrompt();
    this.preview.picker.hide();
  }

  highlightEntryPoint(): void {
    this.focus.focusEntryPoint();
  }

  clearFocusRing(): void {
    this.navigator.clearHighlight();
    this.openActions(null);
  }

  restoreFocusRing(): void {
    const { focused } = this.navigator;
    if (focused && this.container.contains(focused)) {
      this.navigator.focus(focused);
      this.openActions(focused);
    } else {
      this.highlightEntryPoint();
    }
  }

  currentScope(): LiveScope {
    return this.contents.scope;
  }

  enterEditMode(group = this.contents.currentGroup): void {
    if (!this.editor.isPresent) return;
    this.preview.stopMiniPreview();
    this.editor.enterEditMode(group);
  }

  exitEditMode(): void {
    this.editor.exitEditMode();
  }

  /** The viewer goes elsewhere. */
  deactivate(): void {
    if (this.isEditing) this.exitEditMode();
  }

  // What plays

  setPlaying(index: number, catchupStart: number | null = null): void {
    this.preview.setPlaying(index, catchupStart);
  }

  setPreviewIndex(index: number): void {
    this.preview.previewIndex = index;
  }

  getPreviewIndex(): number {
    return this.preview.previewIndex;
  }

  clearPreview(): void {
    this.preview.previewIndex = -1;
  }

  /** The viewer leaves the full screen; a live channel goes on in the preview. */
  prepareReturnFromPlayer(index: number): void {
    this.preview.prepareReturnFromPlayer(index);
  }

  /** Opens the versions of a station over the player; false when it has only one. */
  openPlayerVersionPicker(index: number): boolean {
    return this.preview.openPlayerVersionPicker(index);
  }

  handleVersionPickerAction(action: KeyAction): boolean {
    return this.preview.picker.handleAction(action);
  }

  // Groups and sources

  /** A folder opens and closes in place as well as being shown. */
  private selectGroup(id: string): void {
    const { contents } = this;
    const fold = contents.foldOf(id);
    if (fold === 'open' && id === contents.currentGroup) contents.expandedGroups.delete(id);
    else if (fold !== 'none') contents.expandedGroups.add(id);
    if (id === contents.currentGroup) this.render();
    else this.switchGroup(id);
  }

  private switchGroup(id: string): void {
    const { contents } = this;
    if (id === contents.currentGroup) return;
    StorageService.setLiveGroup(id);
    this.setLocation(id, contents.currentPlaylist);
    this.render();
  }

  /** The list stays as it is until the source's stations are there. */
  private async switchPlaylist(id: string): Promise<void> {
    this.nextPlaylist = id;
    if (!cachedChannelVersionGroups(id)) await prepareChannelVersions(id);
    if (this.nextPlaylist !== id) return; // the viewer has gone elsewhere
    this.setLocation(ALL_CHANNELS, id);
    this.render();
  }

  private toggleCategoryView(): void {
    const next = StorageService.getLiveCategoryView() === 'simple' ? 'provider' : 'simple';
    StorageService.setLiveCategoryView(next);
    this.setLocation(ALL_CHANNELS, this.contents.currentPlaylist);
    this.render();
  }

  private unfoldGroup(id: string): void {
    const { contents } = this;
    if (contents.foldOf(id) !== 'none') contents.expandedGroups.add(id);
    if (id === contents.currentGroup) this.render();
    else this.switchGroup(id);
  }

  private foldGroup(id: string): void {
    this.contents.expandedGroups.delete(id);
    this.render();
  }

  /** Neither drawn nor stored here. */
  private setLocation(group: string, playlist: string): void {
    const { contents } = this;
    this.nextPlaylist = null;
    if (group === contents.currentGroup && playlist === contents.currentPlaylist) return;
    contents.currentGroup = group;
    contents.currentPlaylist = playlist;
    this.view.scrollToTop();
  }

  // Events

  private onFocusChange(element: HTMLElement | null): void {
    this.editor?.trackFocus(element);
    this.openActions(element);
  }

  /** The action column is open while it has the focus. */
  private openActions(focused: HTMLElement | null): void {
    const side = this.container.querySelector('.live-side');
    side?.classList.toggle('is-open', side.contains(focused));
  }

  private listen(): void {
    const { container, view, editor } = this;
    listenToPointer(container, {
      onClick: (element) => {
        if (editor.consumePointerClick()) return;
        this.navigator.focus(element);
        this.handleAction('select');
      },
      onLeave: () => {
        this.clearFocusRing();
        editor.finishPointerDrag();
      },
      onLeaveActions: () => {
        if (this.navigator.focused?.dataset.liveAction !== undefined) this.focus.focusGroupColumn();
      },
    });
    container.addEventListener('scroll', ({ target }) => view.onScroll(target), true);
    document.addEventListener('loadedmetadata', ({ target }) => this.showResolution(target), true);
  }

  private showResolution(media: EventTarget | null): void {
    const text = this.container.querySelector('[data-preview-resolution]');
    if (!text || !(media instanceof HTMLVideoElement) || !media.videoWidth || !media.videoHeight) return;
    text.textContent = `${media.videoWidth}x${media.videoHeight}`;
  }
}
