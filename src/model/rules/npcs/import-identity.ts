import { canonicalJson } from '../../base/canonical-json.ts'
import { byId } from '../../base/text.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'

/** What an import of people was prepared on: when any of it changed, the import has to be reviewed anew. */
export function npcImportFingerprint({ purses, journal }: CampaignTable): string {
  return canonicalJson({
    npcs: journal.world?.npcs ?? [],
    purses: purses.map(({ id, name }) => ({ id, name })).toSorted(byId),
    market: journal.market,
  })
}

/** The same command makes the same people wherever it is applied; every device of a room works their ids out alone. */
export function importedNpcId(commandId: string, index: number, document: unknown): string {
  const text = canonicalJson({ commandId, index, document })
  let [a, b, c, d] = [2_166_136_261, 16_777_619 ^ text.length, 2_654_435_769, 2_246_822_507]
  for (let place = 0; place < text.length; place += 1) {
    const unit = text.charCodeAt(place)
    a = Math.imul(a ^ unit, 16_777_619)
    b = Math.imul(b ^ (unit + place), 16_777_619)
    c = Math.imul(c ^ unit, 1_540_483_477)
    d = Math.imul((d ^ unit) + place, 668_265_261)
  }
  return `npc-${[a, b, c, d].map((lane) => (lane >>> 0).toString(16).padStart(8, '0')).join('')}`
}
