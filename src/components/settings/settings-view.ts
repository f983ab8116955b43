/** The settings page. Most of what is chosen here holds from "Save Changes" on. */

import { translate } from '../../i18n/translate';
import { applyTextSize, previewTheme } from '../../services/appearance/theme-service';
import { channelStore } from '../../services/channels/channel-store';
import type { PairingPayload } from '../../services/pairing/pairing-box';
import { isPairingOffered, PairingSession } from '../../services/pairing/pairing-session';
import { StorageService } from '../../services/storage/storage-service';
import type { AppView } from '../app/app-view';
import { pairingPanelMarkup } from '../setup/pairing-panel';
import {
  audioLanguagesPickerConfig,
  liveCountriesPickerConfig,
  type PickerConfig,
} from '../setup/picker-configs';
import { ChecklistPicker } from '../toolkit/checklist-picker';
import { ConfirmationPrompt } from '../toolkit/confirmation-prompt';
import { focusableAt, query } from '../toolkit/elements';
import { chooseToggleOption, Dropdowns, showDropdownValue } from '../toolkit/form-controls';
import { bindFormKeys, openField } from '../toolkit/form-keys';
import type { SafeMarkup } from '../toolkit/html';
import type { KeyAction } from '../toolkit/key-action';
import { morph } from '../toolkit/morph';
import { PinPrompt } from '../toolkit/pin-prompt';
import { SpatialNavigator } from '../toolkit/spatial-navigator';
import { fieldAddress, followAddressFields } from './address-field';
import { AdvancedTools } from './advanced-tools';
import { CategoryRail } from './category-rail';
import { DataTools } from './data-tools';
import { GuideCorrections } from './guide-corrections';
import { HealthCheck } from './health-check';
import { HiddenVersions } from './hidden-versions';
import type { LocalSetup } from './local-setup';
import { PageMovement } from './page-movement';
import { ParentalSettings } from './parental-settings';
import { saveSettings, saveShowHidden } from './save-settings';
import { audioLanguagesSummary, countriesSummary, remindersLabel, settingsPageMarkup } from './settings-page';
import { SourceEditor } from './source-editor';
import { SubtitleSlots } from './subtitle-slots';

/**
 * How much of the system must follow when the page is left: nothing, the new preferences, the sources and guides, a
 * start from nothing, or the channel editor.
 */
export type SettingsResult = 'cancel' | 'apply' | 'reload' | 'reset' | 'edit-channels';

export interface SettingsHandlers {
  /** The page is left, or something that it changed at once wants the application to follow. */
  onSave(result: SettingsResult): unknown;
  onManageReminders(): void;
  onRunSetup(): void;
  onPhoneSource(payload: PairingPayload): void;
  /** Whether nothing plays. */
  isIdle(): boolean;
  /** Calls back when that may have changed; the answer ends it. */
  onPlayback(listener: () => void): () => void;
}

export class SettingsView implements AppView {
  readonly nav: SpatialNavigator;
  /** Questions and pickers that lie over the page; each takes every key while it is open. */
  readonly confirmationPrompt = new ConfirmationPrompt();
  readonly pinPrompt = new PinPrompt();
  readonly lockPicker = new ChecklistPicker();
  private readonly picker = new ChecklistPicker();
  private readonly pairing = new PairingSession({
    onChange: () => this.refreshPairing(),
    onSource: (payload) => this.handlers.onPhoneSource(payload),
  });

  private beforeSetup = setupChoices();
  private readonly rail: CategoryRail;
  private readonly dropdowns: Dropdowns;
  private readonly movement: PageMovement;
  /** What has more to it than a row. Each draws itself from what is stored, and knows its own controls. */
  private readonly pieces;

  /** Comes with the service that some televisions run beside the application. */
  localSetup: LocalSetup | null = null;

  /** What the buttons with an id of their own do. */
  private readonly actions: Readonly<Record<string, () => void>> = {
    'save-settings': () => this.save(),
    'cancel-settings': () => void this.handlers.onSave('cancel'),
    'run-setup': () => {
      this.beforeSetup = setupChoices();
      this.handlers.onRunSetup();
    },
    'live-countries': () => this.chooseCountries(),
    'audio-languages': () => this.chooseAudioLanguages(),
    'manage-reminders': () => this.handlers.onManageReminders(),
    'edit-channel-list': () => {
      saveShowHidden(this.container);
      this.handlers.onSave('edit-channels');
    },
  };

  constructor(
    readonly container: HTMLElement,
    readonly handlers: SettingsHandlers,
  ) {
    container.setAttribute('data-self-activate', '');
    this.nav = new SpatialNavigator(container, (element) => this.onFocus(element));
    this.rail = new CategoryRail(container);
    this.dropdowns = new Dropdowns(this.nav, (dropdown, value) => {
      if (dropdown.id === 'text-size') {
        applyTextSize(value);
        query('.dropdown-trigger', dropdown)?.scrollIntoView({ block: 'nearest' }); // everything above it has grown
      } else if (dropdown.id === 'epg-offset-source') this.pieces.corrections.update();
    });
    this.movement = new PageMovement(this.nav, this.rail, this.dropdowns);
    const health = new HealthCheck(this);
    this.pieces = {
      sources: new SourceEditor(this.nav, { onDemoAdded: () => void handlers.onSave('reload') }),
      corrections: new GuideCorrections(container),
      subtitles: new SubtitleSlots(this.nav),
      hiddenVersions: new HiddenVersions(this.nav),
      parental: new ParentalSettings(this),
      health,
      tools: new DataTools(this, health),
      advanced: new AdvancedTools(this),
    };
    followAddressFields(container);
    bindFormKeys(this.nav, (direction) => this.movement.move(direction));
    container.addEventListener('click', (event) => this.onClick(event));
    // Not on "nav:hover": a page that the wheel scrolls under the pointer would flicker through its themes.
    container.addEventListener('pointermove', ({ target }) => this.preview(target));
    container.addEventListener('wheel', () => this.preview(null), { passive: true });
    container.addEventListener('input', ({ target }) => {
      if (target instanceof HTMLInputElement && target.id === 'epg-url') {
        this.pieces.corrections.refresh(fieldAddress(target));
      }
    });
  }

  // What the application asks for

  get isPromptVisible(): boolean {
    return [this.confirmationPrompt, this.pinPrompt, this.lockPicker, this.picker].some(
      ({ visible }) => visible,
    );
  }

  /** Draws the page from what is stored; what was changed and not saved is gone. */
  render(): void {
    this.container.innerHTML = settingsPageMarkup(this.pieces).value;
    this.movement.forget();
    this.localSetup?.render();
    this.refreshPairing();
    void this.pieces.tools.showCacheUsage();
    void this.pieces.parental.showNames();
    this.nav.focusFirst();
  }

  /** False only when Up found nothing above. */
  handleAction(action: KeyAction): boolean {
    if (this.pinPrompt.visible) {
      if (action === 'back') this.pinPrompt.cancel(); // it reads all other keys itself
      return true;
    }
    if ([this.confirmationPrompt, this.lockPicker, this.picker].some((one) => one.handleAction(action)))
      return true;
    if (this.nav.showHighlight(action)) return true;
    switch (action) {
      case 'up':
        if (this.movement.move('up')) return true;
        this.clearFocusRing(); // the tab bar takes the focus
        return false;
      case 'down':
      case 'left':
      case 'right':
        this.movement.move(action);
        break;
      case 'select':
        this.select();
    }
    return true;
  }

  /** Questions that only one place on the page asks for; the parental lock's stay until they are answered. */
  dismissPrompt(): void {
    this.confirmationPrompt.hide();
    this.picker.hide();
  }

  /** True when a dropdown was open. */
  dismissDropdown(): boolean {
    return this.dropdowns.close();
  }

  clearFocusRing(): void {
    this.nav.clearHighlight();
    this.preview(null);
  }

  restoreFocusRing(): void {
    this.nav.restoreHighlight();
  }

  focusFirstSource(): void {
    this.rail.scrollTo('sources', 'instant');
    this.nav.focus(this.find('#try-demo') ?? this.find('#add-service'));
  }

  /** Shows what was answered, else Save would bring the old answers back. What else was changed here stays. */
  onSetupFinished(): void {
    const { languages, section } = setupChoices();
    const before = this.beforeSetup;
    this.showText('#live-countries', countriesSummary());
    this.showText('#audio-languages', audioLanguagesSummary());
    this.showText('#run-setup', translate('settings.runSetup'));
    if (languages !== before.languages) this.redraw('#sub-lang-section', this.pieces.subtitles.rows());
    if (section !== before.section) showDropdownValue(this.find('#startup-section')!, section);
    this.nav.focus(this.find('#run-setup'));
  }

  focusReminderEntry(): void {
    const button = this.find('#manage-reminders');
    if (button) button.textContent = remindersLabel();
    this.nav.focus(button);
  }

  startPairing(): void {
    if (isPairingOffered()) this.pairing.start();
  }

  stopPairing(): void {
    this.pairing.stop();
  }

  /**
   * Draws a part of the page anew after something that acted at once; what was changed elsewhere stays. Where the
   * focused button goes, another of the part has the focus.
   */
  redraw(selector: string, markup: SafeMarkup): void {
    const part = this.find(selector);
    if (!part) return;
    const { focused } = this.nav;
    const hadFocus = part.contains(focused);
    const wasMarked = focused?.classList.contains('focused');
    morph(part, markup);
    if (!hadFocus) return;
    const next = part.contains(focused) ? focused : query('[data-focusable]', part);
    this.nav.focus(next ?? this.find('#run-setup'));
    if (!wasMarked) this.nav.clearHighlight();
  }

  private refreshPairing(): void {
    this.redraw('#pair-panel', pairingPanelMarkup(this.pairing.view));
  }

  // Choosing

  private onFocus(element: HTMLElement | null): void {
    if (document.documentElement.classList.contains('keys-active')) this.preview(element);
    this.movement.follow(element);
  }

  private get selectedTheme(): string {
    return this.find('.theme-swatch.active')?.dataset.themeId ?? StorageService.getTheme();
  }

  /** The page wears the theme that the viewer looks at, else the chosen one. */
  private preview(target: EventTarget | null): void {
    if (!this.container.checkVisibility()) return;
    const swatch = target instanceof Element ? target.closest<HTMLElement>('[data-theme-id]') : null;
    const theme = swatch?.dataset.themeId ?? this.selectedTheme;
    if (theme !== document.documentElement.dataset.theme) previewTheme(theme);
  }

  private select(): void {
    const { focused } = this.nav;
    if (this.dropdowns.openMenu && !this.dropdowns.openMenu.contains(focused)) this.dropdowns.focusMenu();
    else if (focused) this.activate(focused);
  }

  private onClick({ target }: MouseEvent): void {
    if (!(target instanceof Element)) return;
    const { openMenu } = this.dropdowns;
    if (openMenu && !openMenu.parentElement!.contains(target)) this.dropdowns.close();
    const element = focusableAt(target);
    if (!element) return;
    this.nav.focus(element);
    this.activate(element);
  }

  private activate(element: HTMLElement): void {
    if (this.dropdowns.activate(element)) return;
    if (Object.values(this.pieces).some((piece) => piece.activate(element))) return;
    if (this.localSetup?.activate(element)) return;
    const action = this.actions[element.id];
    if (action) action();
    else if (element.matches('[data-pair-new]')) this.pairing.restart();
    else if (element.dataset.settingsTarget) this.rail.scrollTo(element.dataset.settingsTarget);
    else if (element.matches('.toggle-option, .theme-swatch')) {
      chooseToggleOption(element);
      this.preview(element);
    } else if (element instanceof HTMLInputElement) openField(element);
  }

  private save(): void {
    const result = saveSettings({
      page: this.container,
      drawnSources: this.pieces.sources.drawn,
      guideOffsets: this.pieces.corrections.offsets,
      subtitleLanguages: this.pieces.subtitles.read(),
    });
    if (result) this.handlers.onSave(result);
  }

  private chooseCountries(): void {
    this.ask(
      '#live-countries',
      liveCountriesPickerConfig(StorageService.getLiveCountries()),
      (selection, changed) => {
        if (!changed) return;
        void channelStore
          .setLiveCountries(selection)
          .then(() => this.showText('#live-countries', countriesSummary()));
      },
    );
  }

  private chooseAudioLanguages(): void {
    this.ask('#audio-languages', audioLanguagesPickerConfig(), (selection) => {
      // Another order is another choice here, which the picker doesn't tell.
      const before = StorageService.getAudioLanguages() ?? StorageService.getSubtitleLanguagePriority();
      if (selection?.join() === before.join()) return;
      StorageService.setAudioLanguages(selection);
      this.showText('#audio-languages', audioLanguagesSummary());
    });
  }

  /** Opens a picker; the focus returns to the button that asked for it. */
  private ask(
    button: string,
    config: PickerConfig,
    onDone: (selection: string[] | null, changed: boolean) => void,
  ): void {
    this.picker.show({
      ...config,
      onDone: (selection, changed) => {
        onDone(selection, changed);
        this.nav.focus(this.find(button));
      },
    });
  }

  private showText(selector: string, text: string): void {
    const element = this.find(selector);
    if (element) element.textContent = text;
  }

  private find(selector: string): HTMLElement | null {
    return query(selector, this.container);
  }
}

/** What the first-run setup stores and only Save stores here. */
function setupChoices(): { languages: string; section: string } {
  return {
    languages: StorageService.getSubtitleLanguagePriority().join(),
    section: StorageService.getStartupSection(),
  };
}
