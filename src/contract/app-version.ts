/** The release that this build belongs to. Backups and diagnostics name it. */
export const appVersion = '1.20.0'
