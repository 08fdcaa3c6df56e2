import type { SectionsAnswer, ViewSections } from '#contract/rooms/room-answers.ts'
import { remembered } from '#model/base/remembered.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { RealmConditions } from '#model/records/realm.ts'
import { cutView } from './cut-view.ts'

/** So much may travel along with an answer. Of more, nothing does: the device fetches it and shows how far it is. */
const mostAlong = 300_000
const mostAtOnce = 2_000_000

/** How long a device may fetch what an answer named, though the game goes on meanwhile. */
export const fetchTime = 2 * 60_000

type Served = Map<string, { value: unknown; until: number }>

/** By seat, the parts of its last views: no other seat gets them. With the campaign they leave memory. */
const servedIn = remembered((_realm: RealmConditions) => new Map<string, Served>())

/** A seat's view in parts, with the text of those that the device doesn't hold. */
export function sectionsOf(seatId: string, view: CampaignTable, held: readonly string[] = []): ViewSections {
  const sections = cutView(view)
  serve(seatId, view, sections)
  const holds = new Set(held)
  const missing = new Map(sections.filter(({ h }) => !holds.has(h)).map((section) => [section.h, section]))
  const bytes = [...missing.values()].reduce((sum, { b }) => sum + b, 0)
  return {
    entries: sections.map(({ value: _, ...entry }) => entry),
    ...(bytes <= mostAlong && {
      data: Object.fromEntries(Array.from(missing.values(), ({ h, value }) => [h, JSON.stringify(value)])),
    }),
  }
}

function serve(seatId: string, { realm }: CampaignTable, sections: readonly { h: string; value: unknown }[]): Served {
  const seats = servedIn(realm)
  const now = Date.now()
  const recent = [...(seats.get(seatId) ?? [])].filter(([, { until }]) => until > now)
  const current = sections.map(({ h, value }) => [h, { value, until: now + fetchTime }] as const)
  const served: Served = new Map([...recent, ...current])
  seats.set(seatId, served)
  return served
}

/** The texts that a device asks for, or as many of them as fit into one answer. */
export function readSections(seatId: string, view: CampaignTable, hashes: readonly string[]): SectionsAnswer {
  const known = servedIn(view.realm).get(seatId)
  const served = known && hashes.every((hash) => known.has(hash)) ? known : serve(seatId, view, cutView(view))
  const sections: Record<string, string> = {}
  const missing: string[] = []
  let length = 0
  for (const hash of hashes) {
    const section = served.get(hash)
    if (!section) missing.push(hash)
    else if (length < mostAtOnce) length += (sections[hash] = JSON.stringify(section.value)).length
  }
  return { sections, missing }
}
