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

/** Browsers of Apple's delete what they don't keep after those seven days; to others, room alone matters. */
export async function isStorageShortLived(): Promise<boolean> {
  return (
    navigator.vendor.startsWith('Apple') &&
    !matchMedia('(display-mode: standalone)').matches &&
    !(await isStorageKept())
  )
}
