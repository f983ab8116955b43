/** The live television view: groups, stations and a preview. The first thing a viewer sees. */

import { channelStore } from '../../services/channels/channel-store';
import { epgStore } from '../../services/guide/epg-store';
import { channelHealth } from '../../services/health/channel-health';
import { ALL_CHANNELS, FAVORITES, RECENTLY_WATCHED } from '../../services/playlist/channel';
import { ChannelSelection } from '../../services/stations/channel-selection';
import { prepareChannelVersions, stationsSoon } from '../../services/stations/station-versions';
import { onStationsChange, toggleFavoriteStation } from '../../services/stations/stations';
import { StorageService } from '../../services/storage/storage-service';
import { onMinute } from '../../services/timing/minutes';
import { runInTurns } from '../../services/timing/page-turns';
import { nextTurn } from '../../services/timing/waiting';
import type { AppView } from '../app/app-view';
import { onLogoFailure } from '../channels/channel-logos';
import { focusableAt } from '../toolkit/elements';
import { FrameDrawing } from '../toolkit/frame-drawing';
import type { KeyAction, KeyDetail } from '../toolkit/key-action';
import { areKeysInUse } from '../toolkit/key-input';
import { SpatialNavigator } from '../toolkit/spatial-navigator';
import { ChannelColumn } from './channel-column';
import { GroupRail } from './group-rail';
import { type CreateListEditor, isEditing, type ListEditor, type ListEditorHooks } from './list-editor';
import { ListFocus } from './list-focus';
import { ListSnapshot } from './list-snapshot';
import { ListView } from './list-view';
import { type LiveActionId, LiveActions } from './live-actions';
import { LivePreview, type SelectChannel } from './live-preview';

const COLOUR_ACTIONS = { red: 'favorites', green: 'favorite-mode', blue: 'fullscreen' } as const;

export interface ChannelListHandlers {
  readonly onChannelSelect: SelectChannel;
  onStopPreview(): void;
  /** The place of the picture has moved. */
  onPreviewLayout(): void;
  onReload(): void;
  /** The viewer has changed the guide of a channel. */
  onEpgMappingChanged(): void;
  /** Without an editor, the list offers nothing that needs one. */
  readonly createEditor?: CreateListEditor;
}

export class ChannelList implements AppView {
  readonly ownsColourKeys = true;
  readonly selection = new ChannelSelection('station');
  readonly navigator: SpatialNavigator;
  readonly editor: ListEditor | null;
  readonly preview: LivePreview;
  readonly actions: LiveActions;
  readonly rail: GroupRail;
  readonly column: ChannelColumn;
  readonly focus = new ListFocus(this);
  private readonly view = new ListView(this);
  private readonly snapshot = new ListSnapshot(this);
  private readonly drawing = new FrameDrawing(() => this.draw());
  /** Other channels are there than those on the screen, and their drawing is being prepared. */
  private isOutdated = false;
  /** That takes long: what is on the screen stands until then, like a snapshot. */
  private isHeld = false;

  constructor(
    readonly container: HTMLElement,
    readonly handlers: ChannelListHandlers,
  ) {
    this.navigator = new SpatialNavigator(container, (element) => this.onFocusChange(element));
    this.editor = handlers.createEditor?.(container, this.navigator, this.editorHooks()) ?? null;
    this.preview = new LivePreview({
      onChannelSelect: handlers.onChannelSelect,
      onStopPreview: handlers.onStopPreview,
      onChange: this.redraw,
      onArchiveGone: () => this.render(),
      scope: () => this.selection.scope,
    });
    this.actions = new LiveActions(this.editor, this.preview, {
      onChange: this.redraw,
      onShowGroup: (id) => {
        this.rail.showGroup(id);
        this.drawing.flush();
        this.focus.focusGroupColumn();
      },
      onChooseFavorites: () => {
        const { group } = this.selection;
        if (group === FAVORITES && this.column.rows.length === 0) this.rail.showGroup(ALL_CHANNELS);
        this.drawing.flush();
        if (!this.navigator.focused?.closest('.channel-column')) this.focus.focusChannelColumn();
      },
      onEdit: () => (this.editor?.isChannelEditing ? this.exitEditMode() : this.enterEditMode()),
      onReload: handlers.onReload,
      onAnswered: () => this.focus.focusActionColumn(),
      focusedChannel: () => Number(this.navigator.focused?.dataset.channelIndex ?? -1),
    });
    this.rail = new GroupRail(this);
    this.column = new ChannelColumn(this);
    this.listenToViewer();
    for (const onChange of [
      epgStore.onChange,
      channelHealth.onChange,
      StorageService.onFavoritesChange,
      StorageService.onRecentlyWatchedChange,
      onStationsChange,
      onLogoFailure,
      onMinute, // other programmes may be on
    ]) {
      onChange(this.redraw);
    }
    channelStore.onChange(() => void this.showChanges());
  }

  /** True while channels are edited or favourites managed. */
  get isEditing(): boolean {
    return isEditing(this.editor);
  }

  get versionPickerVisible(): boolean {
    return this.preview.picker.visible;
  }

  // Drawing

  /** Draws the view in the next frame, with what was watched since. */
  render(): void {
    this.selection.refresh();
    this.drawing.request();
  }

  /**
   * Shows the list as the last evening left it, until `prepare` has the real one; false when that doesn't fit any more.
   * @param signal ends when no list comes any more
   */
  showSnapshot(signal: AbortSignal): Promise<boolean> {
    signal.addEventListener('abort', () => this.endSnapshot());
    return this.snapshot.show(signal);
  }

  endSnapshot(): void {
    if (this.snapshot.end()) this.render();
  }

  /** Does the long work for the next drawing of a changed channel list, while the page goes on. */
  async prepare(): Promise<void> {
    await prepareChannelVersions(this.selection.source);
    this.view.follow();
    await runInTurns(this.rail.prepare());
    if (channelStore.channels.length > 0) this.snapshot.end();
  }

  /** Draws a changed channel list as soon as that is easy. A key that comes before waits only for a long list. */
  private async showChanges(): Promise<void> {
    if (!this.container.checkVisibility()) return;
    this.isOutdated = true;
    this.isHeld = !this.isEditing && this.container.querySelector('.channel-row') !== null && !stationsSoon();
    await nextTurn(); // the change itself has just held the page
    if (!this.isEditing) await this.prepare(); // an editor needs no stations
    this.isHeld = false;
    if (this.isOutdated) this.render();
  }

  /** The rows on the screen are all there are until the real ones can be drawn. */
  private get isStill(): boolean {
    return this.snapshot.isShown || this.isHeld;
  }

  /** For changes of what the rows show. */
  private readonly redraw = () => {
    if (!this.isOutdated) this.drawing.request();
  };

  private draw(): void {
    this.drawing.cancel();
    this.snapshot.saveSoon();
    if (!this.container.checkVisibility()) return; // drawn when it is shown
    if (this.snapshot.isShown) {
      this.view.enterSnapshot();
      return;
    }
    if (this.isHeld) return; // drawn when it is prepared
    this.isOutdated = false;
    this.view.draw();
    this.snapshot.runWaiting();
  }

  // Keys

  /** False when the action is left to the application: an unused "up" leads to the tab bar. */
  handleAction(action: KeyAction, detail?: KeyDetail): boolean {
    if (this.isStill) return this.snapshot.handleAction(action, detail);
    const { navigator, focus, actions, preview, editor } = this;
    if (this.isOutdated) this.draw(); // a row stands for another station now
    this.drawing.flush();
    this.markFocused();
    if (actions.handleAction(action) || preview.picker.handleAction(action)) return true;
    if (editor?.handleAction(action)) return true;
    switch (action) {
      case 'up':
      case 'down':
        return focus.moveVertically(action);
      case 'left':
      case 'right':
        return focus.moveSideways(action);
      case 'channel_up':
      case 'channel_down': {
        const direction = action === 'channel_up' ? 'up' : 'down';
        if (!focus.moveInList(direction)) navigator.move(direction);
        break;
      }
      case 'select':
        if (navigator.focused) this.activate(navigator.focused);
        break;
      case 'red':
      case 'green':
      case 'blue':
        actions.runAction(COLOUR_ACTIONS[action]);
        break;
      case 'yellow':
        if (editor && this.selection.group !== RECENTLY_WATCHED) actions.runAction('edit');
        break;
      case 'number':
        if (detail) this.tune(detail.number - 1);
    }
    return false;
  }

  /** Closes the innermost open layer; false when nothing was open. */
  handleBack(): boolean {
    const { actions, preview, editor } = this;
    const isClosed =
      this.snapshot.forgetWaiting() ||
      actions.handleBack() ||
      preview.picker.handleAction('back') ||
      preview.stopMiniPreview() ||
      (editor?.handleBack() ?? false);
    if (isClosed) this.markFocused();
    return isClosed;
  }

  /** Closes every question of the list without an answer. */
  dismissPrompt(): void {
    this.actions.dismissPrompt();
    this.preview.picker.hide();
  }

  private activate({ dataset }: HTMLElement): void {
    const { preview, actions } = this;
    if (dataset.listPosition !== undefined) {
      this.activateRow(Number(dataset.listPosition));
    } else if (dataset.group !== undefined) {
      this.rail.selectGroup(dataset.group);
    } else if (dataset.playlist !== undefined) {
      void this.rail.selectSource(dataset.playlist);
    } else if (dataset.liveAction !== undefined) {
      actions.runAction(dataset.liveAction as LiveActionId);
    } else if (dataset.miniFullscreen !== undefined) {
      preview.playFull(preview.previewIndex);
    } else if (dataset.miniVersions !== undefined) {
      preview.openPreviewVersionPicker();
    } else if (dataset.liveViewToggle !== undefined) {
      this.rail.toggleCategoryView();
    } else if (dataset.addFavorites !== undefined) {
      this.addFavorites();
    } else if (dataset.favoriteManage !== undefined) {
      preview.stopMiniPreview();
      this.editor?.enterFavoriteManagement();
    }
  }

  private activateRow(position: number): void {
    const { preview, actions } = this;
    const row = this.column.rows.at(position);
    if (!row) return;
    const isStation = 'versions' in row;
    if (!isStation && row.recent) void preview.playRecentCatchup(row.recent);
    else if (actions.favoriteMode) toggleFavoriteStation(isStation ? row.primary.globalIndex : row.index);
    else if (isStation) preview.activateLiveGroup(row);
    else if (this.isEditing) preview.playFull(row.index);
    else preview.playLivePreviewOrFull(row.index);
  }

  /** From the empty favourites to the channels, where OK marks them. */
  private addFavorites(): void {
    this.rail.showGroup(ALL_CHANNELS);
    if (!this.actions.favoriteMode) this.actions.runAction('favorite-mode');
    this.drawing.flush();
    this.focus.focusChannelColumn();
  }

  /** Plays the channel of a typed number, and shows where it is. */
  private tune(index: number): void {
    if (!channelStore.getByIndex(index)) return;
    this.preview.playingIndex = index;
    this.highlightEntryPoint();
    this.preview.playFull(index);
  }

  // The focus

  /** The next drawing has the focus where the viewer comes in: at the channel that plays, else where they were. */
  highlightEntryPoint(): void {
    this.view.isEntered = true;
    this.render();
  }

  clearFocusRing(): void {
    this.view.isEntered = false;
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

  /** The pointer may have taken the mark away, as it does when it opens a box. */
  private markFocused(): void {
    if (this.navigator.focused) this.navigator.focus(this.navigator.focused);
  }

  private onFocusChange(element: HTMLElement | null): void {
    this.editor?.trackFocus(element);
    this.openActions(element);
  }

  /** The action column is open while it has the focus. */
  private openActions(focused: HTMLElement | null): void {
    const side = this.container.querySelector('.live-side');
    side?.classList.toggle('is-open', side.contains(focused));
  }

  // Editing

  enterEditMode(group = this.selection.group): void {
    if (!this.editor) return;
    this.preview.stopMiniPreview();
    this.editor.enterEditMode(group);
  }

  exitEditMode(): void {
    this.editor?.exitEditMode();
  }

  /** The viewer comes from elsewhere. */
  onShown(): void {
    this.actions.onShown();
  }

  /** The viewer goes elsewhere. */
  deactivate(): void {
    this.snapshot.forgetWaiting();
    this.preview.forgetChoice();
    this.actions.deactivate();
    if (this.isEditing) this.exitEditMode();
  }

  private editorHooks(): ListEditorHooks {
    const { selection } = this;
    const { onEpgMappingChanged } = this.handlers;
    return {
      onEpgMappingChanged,
      render: () => (this.isEditing ? this.render() : void this.showChanges()), // stations may have to be built
      moveFocus: (direction) => {
        if (direction === 'up' || direction === 'down') this.focus.moveVertically(direction);
        else this.focus.moveSideways(direction);
      },
      getCurrentGroup: () => selection.group,
      getCurrentPlaylist: () => selection.source,
      showGroup: (id) => {
        this.rail.unfold(id);
        this.rail.showGroup(id);
      },
      collapseGroup: (id) => {
        this.rail.fold(id);
        this.render();
      },
      groupFold: (id) => this.rail.foldOf(id),
      setLocation: (group, source) => this.rail.setLocation(group, source),
    };
  }

  // What plays

  /** The player reports whatever it plays. */
  setPlaying(index: number, catchupStart: number | null = null, message = ''): void {
    this.preview.setPlaying(index, catchupStart, message);
  }

  setPreviewIndex(index: number): void {
    this.preview.previewIndex = index;
  }

  clearPreview(): void {
    this.preview.previewIndex = -1;
  }

  /** Plays again what a visit elsewhere has ended. */
  resumePreview(index: number): void {
    if (channelStore.getByIndex(index)) this.preview.playLivePreviewOrFull(index);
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

  // Events

  private listenToViewer(): void {
    const { container, editor } = this;
    container.setAttribute('data-self-activate', '');
    container.addEventListener('click', ({ target }) => {
      if (!(target instanceof Element) || target.closest('input')) return;
      const element = focusableAt(target);
      if (!element || editor?.consumePointerClick()) return;
      const activate = () => {
        this.navigator.focus(element);
        this.handleAction('select');
      };
      if (this.isStill) this.snapshot.wait(activate);
      else activate();
    });
    container.addEventListener('pointerleave', ({ target }) => this.onPointerLeave(target), true);
    container.addEventListener(
      'scroll',
      ({ target }) => {
        if (this.isStill) return; // its rows are all there are
        this.rail.list.onScroll(target);
        this.column.list.onScroll(target);
      },
      true,
    );
    for (const event of ['loadedmetadata', 'resize']) {
      document.addEventListener(event, ({ target }) => this.showResolution(target), true);
    }
  }

  private onPointerLeave(element: EventTarget | null): void {
    if (areKeysInUse()) return;
    if (element === this.container) {
      this.clearFocusRing();
      this.editor?.finishPointerDrag();
    } else if (element instanceof Element && element.matches('.live-side')) {
      if (this.navigator.focused?.dataset.liveAction !== undefined) this.focus.focusGroupColumn();
    }
  }

  private showResolution(media: EventTarget | null): void {
    const text = this.container.querySelector('[data-preview-resolution]');
    if (!text || !(media instanceof HTMLVideoElement) || !media.videoWidth || !media.videoHeight) return;
    text.textContent = `${media.videoWidth}x${media.videoHeight}`;
  }
}
