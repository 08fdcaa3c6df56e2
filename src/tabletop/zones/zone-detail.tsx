/*
 * Draws the editor for one place of the DM's draft: its name, its maps, how one travels there, its
 * split rule and its neighbours. The sections keep no values of their own. An input becomes a
 * small edit function or a choice, a helper turns that into a change of the draft, and `onChange`
 * hands it up; the result comes back down as a new `draft`. The saved table is read just for the
 * campaign's split rule, which a zone can override.
 */
import { DoorOpen, Route } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { byName } from '#ledger/whole-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { splitRuleKinds, type Zone } from '#model/records/party/zone.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import {
  enclosingPlaceKey,
  mapPlaceKey,
  mapsAtPlace,
  placeKeyName,
  placeOfKey,
  type Places,
} from '#model/rules/world/place-keys.ts'
import {
  partySplitRule,
  placeDistanceEstimate,
  placeKindOf,
  placeKindTravel,
  placesAdjacent,
  placeTravelSettings,
} from '#model/rules/world/place-travel.ts'
import { compareNames } from '#model/base/compare-names.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { Button } from '#ui/controls/button.tsx'
import { RadioRow } from '#ui/controls/radio-row.tsx'
import { SearchSelect } from '#ui/controls/search-select.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { SwitchRow } from '#ui/controls/switch-row.tsx'
import { NumberField } from '#ui/controls/number-input.tsx'
import { TextInput } from '#ui/controls/text-input.tsx'
import { changeZone, joinToZone, setAdjacent, type ZoneChange } from './zone-draft.ts'
import { splitQuestion, splitRuleLabels, splitRuleSummary, travelWord, zoneKindLabels } from './zone-words.ts'

interface ZoneDetailProps {
  table: CampaignTable
  /** The campaign's places as the DM's draft has them. */
  draft: Places
  /**
   * Keys such as 'loc:…' or 'map:…'. The shown place may be among them, as the sections that offer
   * other places filter it out.
   */
  places: readonly string[]
  /** The place that is shown. */
  place: string
  /** It has no name of its own yet. */
  isNew: boolean
  onChange: (change: ZoneChange) => void
}

type Settings = Zone['settings']

/** One place: what belongs to it, how one travels there, and what happens to those who leave it. */
export function ZoneDetail(props: ZoneDetailProps) {
  const { draft, place, isNew, onChange } = props
  // Stays null while the name is drawn as a heading and not as a field, hence the optional calls
  // below.
  const title = useRef<HTMLInputElement>(null)
  // Selects the provisional name so that typing replaces it. It depends on the place as well, so
  // going from one new place straight to another moves the focus again. The draft is left out on
  // purpose of the dependencies' effect: a keystroke that changes only the draft does not select
  // the text anew.
  useEffect(() => {
    if (!isNew) return
    title.current?.focus()
    title.current?.select()
  }, [isNew, place])
  // A place need not have a zone record. `zone` is then undefined, and the name and kind are still
  // found by the place's key.
  const { zone } = placeOfKey(draft, place)
  const name = placeKeyName(draft, place)
  const kind = zoneKindLabels[placeKindOf(draft, place)].toLowerCase()
  // A zone made from a location says so in `derivedFrom`; a place without a record is judged by
  // its own key. So 'loc:docks' without a zone counts as a location, and 'map:elsewhere' does not.
  const isOfLocation = (zone?.derivedFrom ?? place).startsWith('loc:')
  // `randomId` is passed as a function and not called here, which leaves it to `changeZone`
  // whether a new id is needed. The edit must return a new zone and leave the old one as it is,
  // since that belongs to the draft being shown.
  const change = (edit: (zone: Zone) => Zone) => onChange(changeZone(draft, place, randomId, edit))
  // A narrower form of `change`: the edit sees the settings alone, and the rest of the zone is
  // copied over.
  const set = (edit: (settings: Settings) => Settings) => change((old) => ({ ...old, settings: edit(old.settings) }))
  // The name can be edited only for a zone with a record that was not made from a location. Any
  // other place shows its name as a heading.
  return (
    <div className="zone-detail">
      <div>
        {zone && !zone.derivedFrom ? (
          <TextInput
            ref={title}
            aria-label="Zone name"
            maxLength={80}
            className="zone-name"
            value={zone.name}
            onChange={(name) => change((old) => ({ ...old, name }))}
          />
        ) : (
          <h3 className="heading">{name}</h3>
        )}
        <p className="small hint">
          {isOfLocation
            ? `Starts from your locations: the ${kind} ${name} and its areas. Add maps that have no location, or join another place.`
            : 'Add maps, or join locations, that count as one place.'}
        </p>
      </div>
      <ZoneMaps {...props} change={change} />
      <ZoneSettings {...props} change={change} set={set} />
      <ZoneSplitRule {...props} set={set} />
      <ZoneNeighbours {...props} />
    </div>
  )
}

/**
 * What the sections share: `change` edits the whole zone, `set` just its settings. Each section
 * leaves out of its props the one it does not use.
 */
interface PartProps extends ZoneDetailProps {
  change: (edit: (zone: Zone) => Zone) => void
  set: (edit: (settings: Settings) => Settings) => void
}

function ZoneMaps({ draft, place, onChange, change }: Omit<PartProps, 'set'>) {
  const { maps } = readWorld(draft.journal.world)
  const { locations } = readMarket(draft.journal.market)
  const { zone } = placeOfKey(draft, place)
  // The field for adding maps leaves these out by comparing the objects themselves, not their ids,
  // so they have to be the same records that `maps` holds.
  const here = mapsAtPlace(draft, place)
  // Called first with the list that an id belongs in, which gives the handler for one of the two
  // search fields. Both fields keep an empty value, so they are ready for the next choice.
  const join = (list: 'mapIds' | 'locationIds') => (id: string) =>
    onChange(joinToZone(draft, place, randomId, list, id))
  return (
    <section aria-labelledby="zone-maps">
      <h4 id="zone-maps" className="caps">
        Maps in this zone
      </h4>
      <ul className="zone-maps">
        {here.map((map) => {
          // A map can be here for two reasons. If the zone lists its id, it was added and can be
          // removed again; otherwise its location brings it here, and there is no entry to take
          // out. Without a zone record this is undefined, which counts as not added.
          const isAdded = zone?.mapIds.includes(map.id)
          return (
            <li key={map.id} className="list-line">
              <span>
                <span className="name">{map.name}</span> <Badge>{isAdded ? 'Added' : 'From location'}</Badge>
                <small>{whereaboutsOf(draft, map)}</small>
              </span>
              {isAdded ? (
                <Button
                  variant="remove"
                  aria-label={`Remove ${map.name}`}
                  onClick={() => change((old) => ({ ...old, mapIds: old.mapIds.filter((id) => id !== map.id) }))}
                >
                  Remove
                </Button>
              ) : (
                <small>Locked by location</small>
              )}
            </li>
          )
        })}
      </ul>
      <div className="zone-fields">
        <SearchSelect
          label="Add map…"
          placeholder="Add map…"
          value=""
          options={byName(maps).filter((map) => !here.includes(map))}
          onChange={join('mapIds')}
        />
        <SearchSelect
          label="Join another location…"
          placeholder="Join another location…"
          value=""
          options={byName(locations).map(({ id, name, kind }) => ({ value: id, label: `${name} (${kind})` }))}
          onChange={join('locationIds')}
        />
      </div>
    </section>
  )
}

/** "Location: Docks (area of Stormport) · child of The coast". */
function whereaboutsOf({ journal }: Places, { locationId, connected }: MapRecord): string {
  const { locations } = readMarket(journal.market)
  const location = findById(locations, locationId ?? '')
  const parent = findById(readWorld(journal.world).maps, connected?.parentMapId ?? '')
  // Stands in when the location around an area cannot be found, so the text reads "area of a
  // city". Kinds other than an area don't use it.
  const around = findById(locations, location?.parentId ?? '')?.name ?? 'a city'
  const kind = location?.kind === 'area' ? `area of ${around}` : location?.kind
  // A map without a parent leaves an undefined entry, which the filter drops, so no separator is
  // left hanging: with neither location nor parent the text is just "No location".
  return [location ? `Location: ${location.name} (${kind})` : 'No location', parent && `child of ${parent.name}`]
    .filter(Boolean)
    .join(' · ')
}

function ZoneSettings({ draft, places, place, change, set }: PartProps) {
  const kind = placeKindOf(draft, place)
  const { travel, sizeMiles } = placeTravelSettings(draft, place)
  const around = enclosingPlaceKey(draft, place)
  // Neither the place itself nor a place that is a single map is offered as the zone around this
  // one.
  const others = places.filter((key) => key !== place && !key.startsWith('map:'))
  // The current choice must be among the options, or the field could not show it. If the place
  // around this one was filtered out, it is put in front: 'map:m' around, with 'loc:a' and 'loc:b'
  // as the others, gives 'map:m', 'loc:a', 'loc:b'.
  const choices = around === undefined || others.includes(around) ? others : [around, ...others]
  // Kind and enclosing zone belong to the zone itself and go through `change`; travel and size are
  // settings and go through `set`. Clearing the size or the enclosing zone takes the key out of
  // the record, where a plain spread would leave it there as undefined. A size of 0 is kept,
  // because only undefined counts as cleared.
  return (
    <section aria-labelledby="zone-settings">
      <h4 id="zone-settings" className="caps">
        Zone settings
      </h4>
      <div className="zone-fields">
        <SelectField
          label="Kind"
          options={zoneKindLabels}
          value={kind}
          onChange={(chosen) => change((old) => ({ ...old, kind: chosen }))}
        />
        <SelectField
          label="Travel inside this zone"
          hint={`Default for a ${zoneKindLabels[kind].toLowerCase()}: ${placeKindTravel[kind].travel}. Region and wilderness default to Journey.`}
          options={{ free: 'Free during a session', journey: 'Journey' }}
          value={travel}
          onChange={(chosen) => set((old) => ({ ...old, travel: chosen }))}
        />
        <NumberField
          label="Size (miles across)"
          hint="Used to estimate trips only."
          nullable
          max={5000}
          step="any"
          placeholder="About … miles"
          value={sizeMiles}
          onChange={(miles) =>
            set(({ sizeMiles: _, ...old }) => ({ ...old, ...(miles !== undefined && { sizeMiles: miles }) }))
          }
        />
        <SelectField
          label="Inside zone"
          none="None"
          options={choices.map((key) => ({
            value: key,
            label: `${placeKeyName(draft, key)} (${zoneKindLabels[placeKindOf(draft, key)].toLowerCase()} · ${travelWord(draft, key)})`,
          }))}
          value={around}
          onChange={(parentZoneId) =>
            change(({ parentZoneId: _, ...old }) => ({ ...old, ...(parentZoneId && { parentZoneId }) }))
          }
        />
      </div>
    </section>
  )
}

function ZoneSplitRule({ table, draft, place, set }: Omit<PartProps, 'change'>) {
  // The campaign's rule comes from the saved table, while the zone's own choice below comes from
  // the draft and may not be saved yet.
  const rule = partySplitRule(table)
  const { splitRule } = placeTravelSettings(draft, place)
  // A zone replaces just the kind of rule; the majority and minutes remain the campaign's. If the
  // zone says 'vote' and the campaign has 'unanimous' and 5, the summary is made from a unanimous
  // vote of 5 minutes. Without a choice of its own, the campaign's rule is summed up as it is.
  // 'allow' has its own words and skips the summary.
  const effect =
    splitRule === 'allow'
      ? 'characters split off at once'
      : splitRuleSummary({ ...rule, ...(splitRule && { rule: splitRule }) })
  const row = { name: 'zone-split-rule' }
  // Going back to the campaign setting removes the zone's key and does not copy the current rule
  // into it, so the zone follows later changes to the campaign. 'allow' is added to the kinds
  // here, as a choice for single zones that the campaign's form does not offer.
  return (
    <fieldset>
      <legend className="caps">{splitQuestion}</legend>
      <RadioRow
        {...row}
        label="Use campaign setting"
        hint={splitRuleLabels[rule.rule]}
        checked={splitRule === undefined}
        onChoose={() => set(({ splitRule: _, ...old }) => old)}
      />
      {[...splitRuleKinds, 'allow' as const].map((kind) => (
        <RadioRow
          {...row}
          key={kind}
          label={kind === 'allow' ? 'Allow freely' : splitRuleLabels[kind]}
          checked={splitRule === kind}
          onChoose={() => set((old) => ({ ...old, splitRule: kind }))}
        />
      ))}
      <p className="small hint">
        Leaving {placeKeyName(draft, place)}: {effect}. The DM can always move anyone directly.
      </p>
    </fieldset>
  )
}

/** The places around this one. */
function ZoneNeighbours({ draft, places, place, onChange }: ZoneDetailProps) {
  const around = enclosingPlaceKey(draft, place)
  // Offers the places that share this one's surroundings, and those already adjacent wherever they
  // lie, so that an existing adjacency can still be switched off. Two places with nothing around
  // them count as sharing it, as both give undefined.
  const others = places
    .filter((key) => key !== place && (enclosingPlaceKey(draft, key) === around || placesAdjacent(draft, place, key)))
    .map((key) => ({ key, name: placeKeyName(draft, key) }))
    .toSorted((a, b) => compareNames(a.name, b.name))
  if (others.length === 0) return null
  return (
    <section aria-labelledby="zone-neighbours">
      <h4 id="zone-neighbours" className="caps">
        Adjacent zones: crossed freely, no journey
      </h4>
      <ul className="zone-neighbours">
        {others.map(({ key, name }) => (
          <ZoneAdjacencyRow
            key={key}
            draft={draft}
            place={place}
            other={key}
            name={name}
            onSwitch={(isNear) => onChange(setAdjacent(draft, place, randomId, { to: key, isNear }))}
          />
        ))}
      </ul>
    </section>
  )
}

interface ZoneAdjacencyRowProps {
  draft: Places
  place: string
  other: string
  name: string
  onSwitch: (isNear: boolean) => void
}

function ZoneAdjacencyRow({ draft, place, other, name, onSwitch }: ZoneAdjacencyRowProps) {
  const isNear = placesAdjacent(draft, place, other)
  // Goes through the links that lead out of this place's maps and takes the first whose target map
  // belongs to the other place. It decides the icon and the words of the hint, not the switch: two
  // places can have an entrance between them and still not be adjacent.
  const entrance = mapsAtPlace(draft, place)
    .flatMap(({ connected }) => connected?.links ?? [])
    .find(({ targetMapId }) => mapPlaceKey(draft, targetMapId) === other)
  const Icon = entrance ? DoorOpen : Route
  // Shown only while the switch is off, as the length of the journey needed.
  const { days } = placeDistanceEstimate(draft, place, other)
  return (
    <li>
      <SwitchRow
        label={
          <>
            {name}
            <span className="read-aloud"> is adjacent</span>
          </>
        }
        checked={isNear}
        onChange={onSwitch}
        hint={
          <>
            <span className="zone-way">
              <Icon className="ico" aria-hidden />
              {zoneKindLabels[placeKindOf(draft, other)]} ·{' '}
              {entrance ? `via the ${entrance.label} entrance` : 'no link'}
            </span>
            {isNear
              ? 'A split here follows the split rule · blocked in combat'
              : `Not adjacent: about ${countOf(days, 'day')}, needs a journey`}
          </>
        }
      />
    </li>
  )
}
