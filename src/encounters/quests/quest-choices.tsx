/*
 * Offers the choices of a place and of a map pin for a quest, and the list helper that goes with
 * them. The two selects show a single value, while a quest keeps lists of places and markers;
 * `withFirst` puts the chosen value at the head of such a list and keeps the rest. An empty choice
 * is handed on as undefined.
 */
import type { ReactNode } from 'react'
import { byName } from '#ledger/whole-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { QuestMarker } from '#model/records/quests/quest.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { placeLabel } from '#model/rules/quests/quest-labels.ts'
import { questPinOptions } from '#model/rules/quests/quest-map.ts'
import { Select, SelectField } from '#ui/controls/select.tsx'

/** A list with another first entry, or without its first one; what is chosen stands there only once. */
export function withFirst<T>(list: readonly T[], first: T | undefined, isSame: (other: T) => boolean): T[] {
  // The old first entry always goes. From a, b, c, choosing b gives b, c; choosing d gives d, b,
  // c; choosing nothing gives b, c, so the former second entry moves to the front.
  const others = list.slice(1)
  return first === undefined ? others : [first, ...others.filter((other) => !isSame(other))]
}

interface PlaceSelectProps {
  table: CampaignTable
  value: string | undefined
  onChange: (locationId: string | undefined) => void
  'aria-label'?: string
}

export function PlaceSelect({ table, value, onChange, ...rest }: PlaceSelectProps) {
  return (
    <Select
      {...rest}
      none="No place"
      options={byName(readMarket(table.journal.market).locations).map(({ id }) => ({
        value: id,
        label: placeLabel(table, id),
      }))}
      value={value}
      onChange={(value) => onChange(value || undefined)}
    />
  )
}

interface PinSelectProps {
  table: CampaignTable
  value: QuestMarker | undefined
  onChange: (pin: QuestMarker | undefined) => void
  label: ReactNode
  hint?: ReactNode
}

/** The pins of all maps; nothing where there are none. */
export function PinSelect({ table, value, onChange, label, hint }: PinSelectProps) {
  // The label is split off, so `onChange` receives the pin without it. The map's name goes before
  // the pin's to tell apart pins of different maps.
  const pins = byName(readWorld(table.journal.world).maps).flatMap((map) =>
    questPinOptions(table, map).map(({ label: name, ...pin }) => ({ pin, name: `${map.name} · ${name}` })),
  )
  if (pins.length === 0) return null
  // Options carry texts, so both ids are joined into one. The way back looks for the pin with the
  // same text; the empty choice matches none and gives undefined.
  const textOf = ({ mapId, markerId }: QuestMarker) => `${mapId}|${markerId}`
  return (
    <SelectField
      label={label}
      hint={hint}
      none="No map pin"
      options={pins.map(({ pin, name }) => ({ value: textOf(pin), label: name }))}
      value={value ? textOf(value) : ''}
      onChange={(value) => onChange(pins.find(({ pin }) => textOf(pin) === value)?.pin)}
    />
  )
}
