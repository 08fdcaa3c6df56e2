import { useState } from 'react'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { locationLabel } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { characterLocationId } from '#model/rules/party/character-location.ts'
import { characterPlacement } from '#model/rules/party/character-placement.ts'
import { characterSheetHref } from '#shell/links/anchors.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { Person } from '#ui/icons/person.tsx'
import { CharacterDowntime } from './character-downtime.tsx'
import { PlaceField } from './place-field.tsx'

interface CharacterPlacementEditorProps {
  purse: Purse
  table: CampaignTable
  /** The character was taken out of the party, or hidden. */
  onLeft: () => void
}

const timeLinks = [
  { href: '/features/downtime', label: 'Review campaign downtime' },
  { href: '/features/time', label: 'Advance Session Time' },
]

/** Where one character is, what players see of it, and the time it spends away. */
export function CharacterPlacementEditor({ purse, table, onLeft }: CharacterPlacementEditorProps) {
  const placement = characterPlacement(table, purse)
  const market = readMarket(table.journal.market)
  const here = characterLocationId(table, purse)
  // Only what was touched: all else follows what is stored, also when somebody else changes it.
  const [touched, setTouched] = useState<Partial<PlacementFields>>({})
  const fields = { ...placement, ...touched }
  const locationId = touched.locationId === undefined ? (placement.locationId ?? here) : touched.locationId
  const isOnDowntime = placement.downtime !== undefined
  const inParty = isOnDowntime ? placement.inParty : fields.inParty
  const isFixed = isOnDowntime || inParty
  const staysPut = isOnDowntime || (inParty && placement.inParty)
  const next = {
    inParty,
    // What stays the same is no move: players may be shown or hidden somebody while nobody can be moved.
    locationId: staysPut ? placement.locationId : inParty ? null : locationId,
    visible: fields.visible,
    sheetVisible: fields.sheetVisible,
  }
  const isLeaving = (placement.inParty && !next.inParty) || (placement.visible && !next.visible)
  const set = (change: Partial<PlacementFields>) => setTouched({ ...touched, ...change })

  return (
    <article aria-label={`Placement of ${purse.name}`}>
      <header className="placement-head">
        <Person name={purse.name} portrait={purse.portrait} />
        <div className="min-w-0">
          <h3 className="subheading">{purse.name}</h3>
          <p className="small hint">
            {placement.inParty ? 'In party' : placement.locationId ? 'At a location' : 'Outside party / NPC list'}
            {` · ${locationLabel(market, here)} · ${placement.visible ? 'Visible record' : 'Hidden from players'}`}
          </p>
        </div>
        <AppLink href={characterSheetHref(purse.id)} className="link">
          Open character sheet <span className="arrow">→</span>
        </AppLink>
      </header>
      <div className="placement-parts">
        <WorldActionForm
          label="Save character placement"
          draft="character placement"
          variant="secondary"
          dirty={placementKeys.some((key) => next[key] !== placement[key])}
          submit={() => ({ kind: 'character-position', purseId: purse.id, before: placement, ...next })}
          onDone={() => {
            setTouched({})
            if (isLeaving) onLeft()
          }}
        >
          <CheckboxRow
            label="In party"
            checked={inParty}
            disabled={isOnDowntime}
            onChange={(isTicked) => set({ inParty: isTicked })}
          />
          <PlaceField
            label="Individual location"
            market={market}
            value={isFixed ? here : locationId}
            disabled={isFixed}
            onChange={(chosen) => set({ locationId: chosen })}
          />
          <div>
            <CheckboxRow
              label="Visible to players"
              checked={next.visible}
              onChange={(isTicked) => set({ visible: isTicked })}
            />
            {purse.control === 'npc' && (
              <CheckboxRow
                label="NPC sheet visible to players"
                checked={next.sheetVisible}
                onChange={(isTicked) => set({ sheetVisible: isTicked })}
              />
            )}
          </div>
        </WorldActionForm>
        <CharacterDowntime table={table} placement={placement} locationId={locationId} />
      </div>

      <p className="placement-links">
        {timeLinks.map(({ href, label }) => (
          <AppLink key={href} href={href} className="link">
            {label} <span className="arrow">→</span>
          </AppLink>
        ))}
      </p>
    </article>
  )
}

const placementKeys = ['inParty', 'locationId', 'visible', 'sheetVisible'] as const

type PlacementFields = Pick<ReturnType<typeof characterPlacement>, (typeof placementKeys)[number]>
