/** The release that this build belongs to. Backups and diagnostics name it. */
export const appVersion = '1.20.0'

/** What a page reads that was open while its server was updated. */
export const otherVersion = 'This page is of another version than its server. Reload the page, then try again.'
