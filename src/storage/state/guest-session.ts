let guest = false

/** Whether this page holds a campaign in memory only, to end with the page. */
export function isGuestSession(): boolean {
  return guest
}

export function setGuestSession(on: boolean): void {
  guest = on
}
