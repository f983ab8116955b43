import { StorageService } from '../storage/storage-service';
import { toIso6391 } from './iso-639';

/** The languages that the viewer listens to, the preferred one first, as two-letter codes. */
export function viewerLanguages(): string[] {
  const spoken = StorageService.getAudioLanguages() ?? StorageService.getSubtitleLanguagePriority();
  return [...new Set(spoken.map(toIso6391).filter(Boolean))];
}
