/** Puts the chosen look on the root element, where the style sheets read it. */

import {
  DEFAULT_OVERLAY_STYLE,
  DEFAULT_TEXT_SIZE,
  DEFAULT_THEME,
  isOverlayStyle,
  isTextSize,
  isTheme,
} from '../../config/appearance';
import { StorageService } from '../storage/storage-service';

const root = document.documentElement;

export function applyTheme(theme: string): void {
  root.dataset.theme = isTheme(theme) ? theme : DEFAULT_THEME;
}

/** For as long as a theme has the focus in the settings. */
export const previewTheme = applyTheme;

export function applyOverlayStyle(style: string): void {
  root.dataset.overlay = isOverlayStyle(style) ? style : DEFAULT_OVERLAY_STYLE;
}

export function applyGlassEffects(on: boolean): void {
  root.dataset.glass = on ? 'on' : 'off';
}

export function applyTextSize(size: string): void {
  root.dataset.textSize = isTextSize(size) ? size : DEFAULT_TEXT_SIZE;
}

export function applyPixelDensity(ratio: number = window.devicePixelRatio || 1): void {
  if (ratio >= 2) root.dataset.density = '2x';
  else delete root.dataset.density;
}

export function isHighDensity(): boolean {
  return root.dataset.density === '2x';
}

/** The stored look. */
export function applyAppearance(): void {
  applyTheme(StorageService.getTheme());
  applyOverlayStyle(StorageService.getOverlayStyle());
  applyGlassEffects(StorageService.getGlassEffects());
  applyTextSize(StorageService.getTextSize());
  applyPixelDensity();
}
