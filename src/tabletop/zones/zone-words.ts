/*
 * Puts zones and split rules into the words that the screens show. The labels are typed by the
 * model's own unions, so a new kind or rule doesn't compile until it has a label here. `placeLine`
 * builds on the labels and on `travelWord`, and reads the place from whichever table it is given,
 * a draft included.
 */
import { countOf } from '#model/base/text.ts'
import type { SplitRule } from '#model/records/party/split-rule.ts'
import type { Zone } from '#model/records/party/zone.ts'
import { mapsAtPlace, type Places } from '#model/rules/world/place-keys.ts'
import { placeKindOf, placeTravelSettings } from '#model/rules/world/place-travel.ts'

export const zoneKindLabels: Readonly<Record<Zone['kind'], string>> = {
  district: 'District / building',
  town: 'Town',
  city: 'City',
  dungeon: 'Dungeon',
  wilderness: 'Forest / wilderness',
  region: 'Region',
  custom: 'Custom',
}

export const splitRuleLabels: Readonly<Record<SplitRule['rule'], string>> = {
  block: 'Block',
  'session-end': 'Wait until end of session',
  vote: 'Party vote',
}

export const splitQuestion = "When a player's move would split the party"

/** What a rule means for whoever would leave the party. */
export function splitRuleSummary({ rule, majority, minutes }: Readonly<SplitRule>): string {
  if (rule === 'block') return 'the move is refused; you can still move anyone'
  if (rule === 'session-end') return 'the request waits for the end of the session; you apply or decline it'
  // Zero minutes stands for no time limit, not for a vote that ends at once.
  const until = minutes === 0 ? 'until the session ends' : countOf(minutes, 'minute')
  return `party vote · ${majority} · ${until} · a tie keeps the party together · you can approve or reject any vote`
}

export function travelWord(table: Places, key: string): string {
  return placeTravelSettings(table, key).travel === 'free' ? 'free travel' : 'journeys'
}

/** "Town · free travel · 3 maps". */
export function placeLine(table: Places, key: string): string {
  // The short form ends before the slash: “District / building” gives “District”, and “Town” stays
  // whole.
  const [kind] = zoneKindLabels[placeKindOf(table, key)].split(' /')
  return [kind, travelWord(table, key), countOf(mapsAtPlace(table, key).length, 'map')].join(' · ')
}
