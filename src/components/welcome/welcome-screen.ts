/** The first thing a viewer sees: from no source at all to the first channels. */

import type { MessageKey } from '../../i18n/messages/en';
import { translate } from '../../i18n/translate';
import { createLogger } from '../../services/log/logger';
import { isPairingOffered, PairingSession, pairingSupported } from '../../services/pairing/pairing-session';
import { demoSource, isDemoOffered } from '../../services/sources/demo-source';
import { mergePushedSource } from '../../services/sources/merge-pushed-source';
import type { PlaylistSource } from '../../services/sources/playlist-source';
import { StorageService } from '../../services/storage/storage-service';
import type { XtreamCredentials } from '../../services/streams/xtream-urls';
import { askForAccount } from '../../services/xtream/xtream-client';
import { accountProblem } from '../../services/xtream/xtream-records';
import { focusableAt, hideElement, query, queryAll, showElement } from '../toolkit/elements';
import { bindFormKeys, openField } from '../toolkit/form-keys';
import { html } from '../toolkit/html';
import type { KeyAction } from '../toolkit/key-action';
import { morph } from '../toolkit/morph';
import { findBest } from '../toolkit/nav-geometry';
import { SpatialNavigator } from '../toolkit/spatial-navigator';
import { type EnteredValues, type EntryMode, enteredSource } from './entered-source';
import { buildWelcomeWall } from './poster-wall';
import { type FormStatus, type WelcomeAction, type WelcomeStep, welcomeMarkup } from './welcome-markup';

const log = createLogger('Welcome');

/**
 * Keyed by what `accountProblem` returns; `as const` keeps the values narrow enough to pass as
 * message keys.
 */
const ACCOUNT_PROBLEMS = { ended: 'welcome.subscriptionEnded', blocked: 'welcome.accountBlocked' } as const;

export interface WelcomeHandlers {
  onSourceAdded(source: PlaylistSource): void;
  onOpenSettings(): void;
  /** Back where there is nothing left to go back to. */
  onExit(): void;
  /**
   * The viewer wants the load tried again with nothing changed.
   */
  onRetry(): void;
  /** The source that failed is to be entered anew. */
  onChangeDetails(): void;
}

/** What the screen consists of, made when it is first shown. */
interface WelcomeParts {
  readonly root: HTMLElement;
  readonly content: HTMLElement;
  readonly nav: SpatialNavigator;
}

/**
 * Shows one step at a time and draws it whole from the fields below. A change of step goes through
 * `go`, which saves the typed text, drops a login check, draws and sets the focus. Between
 * drawings the newest text stands only in the inputs, so `readValues` must run before anything
 * that draws the form again. The screen stores no source itself: it hands each one to the
 * handlers, and the application answers with `showLoading`, `showFailed` or `hide`.
 */
export class WelcomeScreen {
  private parts: WelcomeParts | null = null;
  private step: WelcomeStep = 'choose';
  private mode: EntryMode = 'xtream';
  /**
   * Outlives the inputs, which vanish with the form step, and so brings the text back when the
   * form returns.
   */
  private readonly values: EnteredValues = { url: '', username: '', password: '', playlistUrl: '' };
  private status: FormStatus | null = null;
  private offerUnchecked = false;
  private connected = false;
  private failure: MessageKey = 'welcome.failedHint';
  /** The login check under way. */
  private check: AbortController | null = null;
  private readonly pairing = new PairingSession({
    onChange: () => {
      // The session keeps running behind the form, which shows nothing of it, so its changes need
      // a drawing only in the first step.
      if (this.visible && this.step === 'choose') this.render();
    },
    onSource: (payload) => {
      log.info('Source from the phone', 'event=welcome.phone', `type=${payload.type}`);
      this.handlers.onSourceAdded(mergePushedSource([], payload));
    },
  });

  constructor(private readonly handlers: WelcomeHandlers) {}

  get visible(): boolean {
    // The parts stay after `hide`, so the class has to tell whether the screen shows.
    return this.parts !== null && !this.parts.root.classList.contains('hidden');
  }

  show(): void {
    // Mounted once and then kept: a later `show` starts at the first step but still has what was
    // typed.
    this.parts ??= this.mount();
    showElement(this.parts.root);
    this.go('choose');
  }

  hide(): void {
    this.dropCheck();
    this.pairing.stop();
    hideElement(this.parts?.root);
    // Otherwise a field of the hidden screen could keep the keyboard.
    if (document.activeElement instanceof HTMLElement) document.activeElement.blur();
  }

  showLoading(): void {
    if (!this.visible) return;
    // Reset before `go` draws, or a second load would begin with its first line already done.
    this.connected = false;
    this.go('loading');
  }

  /** The provider has answered; channels are coming in. */
  markConnected(): void {
    // An answer that comes outside the loading step, or a second one, changes nothing.
    if (this.step !== 'loading' || this.connected) return;
    this.connected = true;
    this.render();
  }

  /** @param reason where more is known than that it failed */
  showFailed(reason: MessageKey = 'welcome.failedHint'): void {
    this.failure = reason;
    if (this.visible) this.go('failed');
  }

  /** Only the wall: questions are asked in front of it. */
  showBackdrop(): void {
    if (this.visible) this.go('backdrop');
  }

  showForm(): void {
    if (this.visible) this.go('form');
  }

  /** True while the screen is visible: it takes every action. */
  handleAction(action: KeyAction): boolean {
    const { parts } = this;
    if (!parts || !this.visible) return false;
    // When the navigator reports true, the key is used up and must not move or activate anything
    // as well.
    if (parts.nav.showHighlight(action)) return true;
    switch (action) {
      case 'up':
      case 'down':
        // A move also fails at the edge, where the focus should stay; only without any focus does
        // the first control get it.
        if (!parts.nav.move(action) && !parts.nav.focused) parts.nav.focusFirst();
        break;
      case 'left':
      case 'right':
        moveSideways(parts.nav, action);
        break;
      case 'select':
        if (parts.nav.focused) this.activate(parts.nav.focused);
        break;
      case 'back':
        // The first Back only takes the keyboard from a text field, and the next one leaves the
        // step.
        if (!this.leaveField()) this.goBack();
    }
    return true;
  }

  /**
   * In front of the bare wall Back does nothing, though `handleAction` still reports the key as
   * taken.
   */
  private goBack(): void {
    if (this.step === 'form') this.go('choose');
    else if (this.step === 'failed' || this.step === 'loading') this.handlers.onChangeDetails();
    else if (this.step === 'choose') this.handlers.onExit();
  }

  /**
   * The order matters. The text is read while the form is still the current step and its inputs
   * exist, and the check is aborted before the step changes, so that a late answer can't write its
   * status into another step.
   */
  private go(step: WelcomeStep): void {
    this.readValues();
    this.dropCheck();
    if (step !== 'form') this.clearStatus();
    this.step = step;
    // A phone may still send its source while somebody types here.
    if (isPairingOffered() && (step === 'choose' || step === 'form')) this.pairing.start();
    else this.pairing.stop();
    this.render();
    // Drawing keeps the focus on an element that survives; a new step is to open on its own
    // default instead.
    this.focusDefault();
  }

  /**
   * Clicks and the select key both end here. What is neither input, pairing button nor toggle must
   * carry a `data-action`, or `perform` finds no matching case and nothing happens.
   */
  private activate(element: HTMLElement): void {
    if (element instanceof HTMLInputElement) openField(element);
    else if (element.matches('[data-pair-new]')) this.pairing.restart();
    else if (element.matches('.toggle-option')) this.switchMode(element.dataset.value as EntryMode);
    else this.perform(element.dataset.action as WelcomeAction);
  }

  private perform(action: WelcomeAction): void {
    switch (action) {
      case 'form':
        this.go('form');
        break;
      case 'demo':
        log.info('Demo chosen', 'event=welcome.demo');
        this.handlers.onSourceAdded(demoSource());
        break;
      case 'settings':
        this.handlers.onOpenSettings();
        break;
      case 'submit':
        void this.submit();
        break;
      case 'unchecked':
        void this.submit(true);
        break;
      case 'back':
        this.go('choose');
        break;
      case 'retry':
        this.handlers.onRetry();
        break;
      case 'change':
        this.handlers.onChangeDetails();
    }
  }

  // The form

  private switchMode(mode: EntryMode): void {
    // Choosing the current mode again must not drop a check under way or wipe its message.
    if (mode === this.mode) return;
    // Must come before the drawing, which replaces the fields of the old mode.
    this.readValues();
    this.dropCheck();
    this.clearStatus();
    this.mode = mode;
    this.render();
  }

  /**
   * Submitting again aborts the check before it, so at most one can still lead to a source. The
   * entry is built before the wait, so typing during the check doesn't change what is handed over.
   */
  private async submit(unchecked = false): Promise<void> {
    this.readValues();
    this.dropCheck();
    this.clearStatus();
    // The stored playlists are needed so that a plain link gets a name that isn't taken.
    const entry = enteredSource(this.mode, this.values, StorageService.getPlaylists());
    if ('problem' in entry) {
      this.setStatus('error', translate(entry.problem));
      return;
    }
    // The order of the conditions spares the request: an unchecked login and a plain link go
    // through without asking the provider.
    if (unchecked || !entry.login || (await this.checkLogin(entry.login))) {
      this.handlers.onSourceAdded(entry.source);
    }
  }

  /** Asks the provider whether it knows the account, and says so if it doesn't. */
  private async checkLogin(login: XtreamCredentials): Promise<boolean> {
    // Kept in a local constant because `this.check` may belong to a newer check by the time the
    // answer arrives.
    const check = new AbortController();
    this.check = check;
    this.setStatus('busy', translate('settings.checking'));
    const account = await askForAccount(login, check.signal);
    // Stands before any change of state: a dropped check must neither clear its successor nor show
    // a message.
    if (check.signal.aborted) return false;
    this.check = null;
    // No account at all means no answer, and one without `auth` a refusal; only an accepted login
    // is asked for a problem, such as an ended subscription.
    const problem = account?.auth ? accountProblem(account, Date.now()) : null;
    if (account?.auth && !problem) return true;
    if (problem) {
      log.warn('Account gives nothing', 'event=welcome.verify.rejected', `reason=${problem}`);
      // Set before `setStatus`, which draws the button that this flag offers.
      this.offerUnchecked = true;
      this.setStatus('error', translate(ACCOUNT_PROBLEMS[problem]));
    } else if (account) {
      log.warn('Login refused', 'event=welcome.verify.rejected', 'reason=credentials');
      // Wrong credentials are the one failure that offers no way on without a check.
      this.setStatus('error', translate('settings.loginFailed'));
    } else {
      log.warn('Login check got no answer', 'event=welcome.verify.failed', 'reason=request_failed');
      this.offerUnchecked = true;
      this.setStatus('error', translate('settings.verifyFailed'));
    }
    return false;
  }

  private dropCheck(): void {
    this.check?.abort();
    this.check = null;
  }

  private setStatus(kind: FormStatus['kind'], text: string): void {
    // Text typed while a check runs would be lost without this, as the drawing writes the saved
    // values back into the fields.
    this.readValues();
    this.status = { kind, text };
    this.render();
  }

  /**
   * Doesn't draw; the caller does, or hands over its source.
   */
  private clearStatus(): void {
    this.status = null;
    this.offerUnchecked = false;
  }

  /** A password may begin or end with a space; nothing else does. */
  private readValues(): void {
    if (this.step !== 'form') return;
    for (const field of this.fields()) {
      const name = field.dataset.field as keyof EnteredValues;
      // A user name typed as ` ann ` is kept as `ann`, while a password keeps its spaces.
      this.values[name] = name === 'password' ? field.value : field.value.trim();
    }
  }

  private fields(): HTMLInputElement[] {
    return this.parts ? queryAll<HTMLInputElement>('[data-field]', this.parts.content) : [];
  }

  // Drawing and focus

  private render(): void {
    const { parts, step, mode, status, offerUnchecked, connected, failure } = this;
    if (!parts) return;
    parts.root.dataset.step = step;
    // Asked anew at each drawing, so a change in what is offered shows the next time.
    const offers = {
      offerForm: pairingSupported(),
      offerDemo: isDemoOffered(),
      pairing: isPairingOffered() ? this.pairing.view : null,
    };
    morph(
      parts.content,
      welcomeMarkup({ step, mode, status, offerUnchecked, connected, failure, ...offers }),
    );
    for (const field of this.fields()) {
      const value = this.values[field.dataset.field as keyof EnteredValues];
      // Written only where it differs, since a new value moves the caret to the end. A trimmed
      // text differs from what was typed, so its field loses the spaces here.
      if (field.value !== value) field.value = value;
    }
    const { focused } = parts.nav;
    // The markup says nothing about the focus, so it is set again after each drawing; if its
    // element is gone, the default takes over.
    if (focused && parts.content.contains(focused)) parts.nav.focus(focused);
    else this.focusDefault();
  }

  private focusDefault(): void {
    const { parts } = this;
    if (!parts) return;
    const element =
      query('[data-welcome-default]', parts.content) ?? query('[data-focusable]', parts.content);
    parts.nav.focus(element);
  }

  /** True when a text field had the keyboard. */
  private leaveField(): boolean {
    const field = document.activeElement;
    // A field outside this screen doesn't count, so Back then goes on to the step itself.
    if (!(field instanceof HTMLInputElement) || !this.parts?.root.contains(field)) return false;
    field.blur();
    return true;
  }

  private mount(): WelcomeParts {
    const root = document.createElement('div');
    root.className = 'welcome hidden';
    root.setAttribute('data-self-activate', '');
    // The wall is drawn this once and lies outside the content, so later drawings leave its rows
    // alone.
    morph(root, html`${buildWelcomeWall()}<div class="welcome-content"></div>`);
    document.body.append(root);
    const content = query('.welcome-content', root)!;
    const nav = new SpatialNavigator(content);
    bindFormKeys(nav);
    // One listener on the root serves every step, however often the controls inside are replaced.
    root.addEventListener('click', ({ target }) => {
      const element = focusableAt(target);
      if (!element) return;
      nav.focus(element);
      this.activate(element);
    });
    return { root, content, nav };
  }
}

/** Neighbours that touch: while the step slides in, each edge of theirs is rounded by itself. */
const EDGE_SLACK_PX = 1;

/** Only to what stands beside: from a long field, a short button above it lies to the left as well. */
function moveSideways(nav: SpatialNavigator, direction: 'left' | 'right'): void {
  const candidates = nav.getCandidates();
  const from = candidates.find(({ element }) => element === nav.focused);
  // The focus may be nowhere, or on something that is no candidate now; then there is nothing to
  // measure from.
  if (!from) {
    nav.focusFirst();
    return;
  }
  // For a field from 100 to 300, a neighbour whose left edge is rounded to 299.6 still counts,
  // being beyond 299. A button above it from 100 to 180 doesn't: it neither begins past 299 nor
  // ends before 101.
  const beside = candidates.filter(
    ({ rect: { left, right } }) =>
      left > from.rect.right - EDGE_SLACK_PX || right < from.rect.left + EDGE_SLACK_PX,
  );
  const { target } = findBest(beside, from, direction);
  // With nothing beside it, the focus stays where it was.
  nav.focus((target ?? from).element);
}
