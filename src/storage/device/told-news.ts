import { appVersion } from '#contract/app-version.ts'
import { isRecord } from '#model/base/is-record.ts'
import { keepValue, type KeptKey, ownersKey, parseValue, readValue } from '#platform/device-values.ts'
import { isPreviewing } from '../state/preview.ts'

type Told<Status> = ReadonlyMap<string, Status>

export interface ToldNews<Status> {
  /** `scope` names the campaign and who plays there; undefined where nothing was told of it yet. */
  recall: (scope: string) => Told<Status> | undefined
  note: (scope: string, told: Told<Status>) => void
}

/**
 * What a window has told its user of some kind of news, to tell the rest from it. A phone drops the page that sleeps in a
 * pocket: whoever wakes it hears what came meanwhile, as from one that was only hidden.
 */
export function rememberTold<Status extends string | number>(kind: string): ToldNews<Status> {
  // What only a later version tells is no news from before it.
  const key = ownersKey`coinreckon.told.${kind}.${appVersion}`
  // To a DM who looks at the campaign as a player would, nothing is news.
  let last = isPreviewing() ? undefined : readTold<Status>(key)
  return {
    recall: (scope) => (last?.scope === scope ? last.told : undefined),
    note(scope, told) {
      last = { scope, told }
      // What comes to a hidden page, nobody has read.
      if (!document.hidden && !isPreviewing())
        keepValue(key, JSON.stringify({ scope, told: [...told] }), 'sessionStorage')
    },
  }
}

function readTold<Status>(key: KeptKey): { scope: string; told: Told<Status> } | undefined {
  const kept = parseValue(readValue(key, 'sessionStorage'))
  if (!isRecord(kept) || typeof kept['scope'] !== 'string' || !Array.isArray(kept['told'])) return undefined
  return { scope: kept['scope'], told: new Map(kept['told'] as [string, Status][]) }
}
