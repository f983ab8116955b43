/**
 * How much of the system must follow when the settings page is left: nothing, the new preferences, the sources and
 * guides, a start from nothing, or the channel editor.
 */
export type SettingsResult = 'cancel' | 'apply' | 'reload' | 'reset' | 'edit-channels';
