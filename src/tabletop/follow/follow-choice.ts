import { useSyncExternalStore } from 'react'
import { isRecord } from '#model/base/is-record.ts'
import { anybodysKey, keepValue, parseValue, readValue } from '#platform/device-values.ts'
import { createListeners } from '#platform/listeners.ts'

/*
 * Whether a player's token goes along to the maps that the player opens. Each seat on a device chooses for itself.
 */

const key = anybodysKey('coinreckon.map.followMe.v1')
const { subscribe, notify } = createListeners()
/** What the browser refused to keep holds as long as the page. */
const held = new Map<string, boolean>()

function kept(): Record<string, unknown> {
  const value = parseValue(readValue(key))
  return isRecord(value) ? value : {}
}

/** Whose choice it is. */
export function followScopeKey(roomCode: string | undefined, purseIds: readonly string[]): string {
  return `${roomCode || 'device'}:${purseIds.join(',')}`
}

export function isFollowing(scope: string): boolean {
  return held.get(scope) ?? kept()[scope] !== false
}

export function setFollowing(scope: string, isOn: boolean): void {
  if (keepValue(key, JSON.stringify({ ...kept(), [scope]: isOn }))) held.delete(scope)
  else held.set(scope, isOn)
  notify()
}

export function useFollowing(scope: string): boolean {
  return useSyncExternalStore(subscribe, () => isFollowing(scope))
}
