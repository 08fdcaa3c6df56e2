import { createListeners } from './listeners.ts'

/** Small texts that a device keeps for good, or a window until it closes. */
type ValueArea = 'localStorage' | 'sessionStorage'

/** Where a text is kept. It says whose that is: people share devices, and whoever comes next finds what is anybody's. */
export type KeptKey = string & { readonly whose: unique symbol }

/** For whoever has the device, such as how it looks: nothing that somebody wrote, named or looked for. */
export const anybodysKey = (key: string) => key as KeptKey

/**
 * Of one account, seat, window or campaign, which is named in it. What goes with a deleted campaign is listed in
 * `storage/device/campaign-registry.ts`.
 */
export const ownersKey = (texts: TemplateStringsArray, whose: string, ...others: string[]) =>
  String.raw({ raw: texts }, whose, ...others) as KeptKey

const keptTexts = createListeners<[key: KeptKey, text: string | null]>()
/** Tells of each text that the device keeps for good from now on, or forgets. */
export const followKeptTexts = keptTexts.subscribe

/** A kept text; null where there is none, and where the browser keeps nothing at all. */
export function readValue(key: KeptKey, area: ValueArea = 'localStorage'): string | null {
  try {
    return globalThis[area]?.getItem(key) ?? null
  } catch {
    return null
  }
}

/** Keeps a text, or forgets it for null; says whether the browser did so. */
export function keepValue(key: KeptKey, value: string | null, area: ValueArea = 'localStorage'): boolean {
  try {
    const store = globalThis[area]
    if (!store) return false
    if (store.getItem(key) === value) return true
    if (value === null) store.removeItem(key)
    else store.setItem(key, value)
  } catch {
    return false
  }
  if (area === 'localStorage') keptTexts.notify(key, value)
  return true
}

/** What to do where the browser keeps nothing for this site, whatever it is asked to; empty where it does. */
export function blockedStorageText(): string {
  try {
    if (globalThis['localStorage']) return ''
  } catch {}
  return `This browser lets Coinreckoner keep nothing, and without that nobody can play here. In the browser's settings, allow cookies and site data for ${window.location.hostname}, then load this page again.`
}

/** The keys that begin with a text. */
export function valueKeys(prefix: string, area: ValueArea = 'localStorage'): KeptKey[] {
  try {
    return Object.keys(globalThis[area] ?? {}).filter((key): key is KeptKey => key.startsWith(prefix))
  } catch {
    return []
  }
}

/** Reads JSON that was kept; undefined for nothing, and for what isn't JSON any more. */
export function parseValue(text: string | null): unknown {
  if (text === null) return undefined
  try {
    return JSON.parse(text)
  } catch {
    return undefined
  }
}
