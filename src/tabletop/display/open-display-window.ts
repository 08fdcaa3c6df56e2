import { must, refuse } from '#model/base/refusal.ts'
import { isPlayerDisplaySessionId } from './display-line.ts'

/** Opens the display in a tab, or in a window that can be moved to another screen. */
export function openPlayerDisplayWindow(sessionId: string, asTab: boolean): void {
  must(isPlayerDisplaySessionId(sessionId), 'Invalid display session.')
  const display =
    window.open('', '_blank', asTab ? '' : 'popup,width=1280,height=800') ??
    refuse('Allow pop-ups for Coinreckoner, then open the player display again.')
  try {
    // It begins with a copy of this window's session, in which the way back into a room stands.
    display.sessionStorage.clear()
    display.opener = null
    display.location.replace(`${window.location.origin}/player-display#${sessionId}`)
    display.focus()
  } catch {
    display.close()
    refuse('This browser could not open a player display.')
  }
}
