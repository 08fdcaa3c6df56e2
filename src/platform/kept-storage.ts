/*
 * Browsers may delete what a site stored when the device runs short of room, and Safari does after seven days of use
 * without a visit. They can be asked not to, on secure pages.
 */

/** Some browsers ask the user, so it follows a press. */
export function askToKeepStorage(): void {
  navigator.storage?.persist?.().catch(() => {})
}

export async function isStorageKept(): Promise<boolean> {
  return (await navigator.storage?.persisted?.()) ?? false
}
