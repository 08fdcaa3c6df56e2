import { useState } from 'react'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { CharacterPosition } from '#model/records/party/character-position.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { characterLocationId } from '#model/rules/party/character-location.ts'
import { characterPlacement } from '#model/rules/party/character-placement.ts'
import { partyStandpoints } from '#model/rules/party/group-members.ts'
import { groupPlace } from '#model/rules/party/party-groups.ts'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { WorldActionForm } from '#shell/world-action-form.tsx'
import type { ButtonVariant } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { begunNow, CharacterDowntime } from './character-downtime.tsx'
import { PlaceField } from './place-field.tsx'

interface CharacterPlacementEditorProps {
  purse: Purse
  table: CampaignTable
  variant: ButtonVariant
  /** The character was taken out of the party, or hidden. */
  onLeft: () => void
}

/** Where one character is, what players see of it, and the time it spends away. */
export function CharacterPlacementEditor({ purse, table, variant, onLeft }: CharacterPlacementEditorProps) {
  const placement = characterPlacement(table, purse)
  const market = readMarket(table.journal.market)
  const here = characterLocationId(table, purse)
  // Only what was touched: all else follows what is stored, also when somebody else changes it.
  const edit = useDraft<Partial<PlacementFields>>({
    form: `placement/${purse.id}`,
    subject: 'character placement',
    blank: () => ({}),
  })
  const touched = edit.draft
  const locationId = touched.locationId === undefined ? (placement.locationId ?? here) : touched.locationId
  const isOnDowntime = placement.downtime !== undefined
  const inParty = isOnDowntime ? placement.inParty : (touched.inParty ?? placement.inParty)
  const isFixed = isOnDowntime || inParty
  const staysPut = isOnDowntime || (inParty && placement.inParty)
  const next = {
    inParty,
    // What stays the same is no move: players may be shown or hidden somebody while nobody can be moved.
    locationId: staysPut ? placement.locationId : inParty ? null : locationId,
    visible: touched.visible ?? placement.visible,
    sheetVisible: touched.sheetVisible ?? placement.sheetVisible,
  }
  const isLeaving = (placement.inParty && !next.inParty) || (placement.visible && !next.visible)
  const tick = (field: 'inParty' | 'visible' | 'sheetVisible') => (isTicked: boolean) =>
    edit.change({ [field]: isTicked === placement[field] ? undefined : isTicked })

  // The whole party may be aboard a ship: nobody follows it out to sea.
  const partyLocationId = groupPlace(table, partyStandpoints(table)[0]).locationId
  // Whoever sent one away mostly sends others, too: that comes first then, and stays there.
  const [isSending] = useState(() => begunNow(table) !== undefined)
  const isNext = isSending && !isOnDowntime
  const downtime = <CharacterDowntime {...{ table, placement, locationId }} variant={isNext ? variant : 'secondary'} />
  return (
    <>
      {isSending && downtime}
      {!isOnDowntime && !placement.inParty && partyLocationId !== null && (
        <WorldActionForm
          label="Move to where the party is"
          variant="secondary"
          submitDisabled={placement.locationId === partyLocationId}
          submit={() => {
            const { visible, sheetVisible } = placement
            const there = { inParty: false, locationId: partyLocationId, visible, sheetVisible }
            return { kind: 'character-position', purseId: purse.id, before: placement, ...there }
          }}
          // What else was touched waits for its own button.
          onDone={() => edit.change({ locationId: undefined })}
        />
      )}
      <WorldActionForm
        label="Save character placement"
        variant={isNext ? 'secondary' : variant}
        edit={edit}
        submit={() => ({ kind: 'character-position', purseId: purse.id, before: placement, ...next })}
        onDone={() => {
          edit.discard()
          if (isLeaving) onLeft()
        }}
      >
        <div className="placement-fields">
          <CheckboxRow
            label="In party"
            checked={inParty}
            disabled={isOnDowntime}
            onChange={tick('inParty')}
            // Aboard, they count as away, though they belong to the party all the time.
            hint={placement.shipId && !placement.inParty ? `This takes ${purse.name} off the ship.` : undefined}
          />
          <PlaceField
            label="Individual location"
            market={market}
            value={isFixed ? here : locationId}
            disabled={isFixed}
            onChange={(chosen) => edit.change({ locationId: chosen })}
          />
          <CheckboxRow
            label="Visible to players"
            checked={next.visible}
            onChange={tick('visible')}
            hint={purse.control === 'npc' ? undefined : whoKnows(purse.name, next)}
          />
          {purse.control === 'npc' && (
            <CheckboxRow
              label="NPC sheet visible to players"
              checked={next.sheetVisible}
              onChange={tick('sheetVisible')}
            />
          )}
        </div>
      </WorldActionForm>
      {!isSending && downtime}
    </>
  )
}

/** What a DM may not expect of other players, and of the character's own. */
function whoKnows(name: string, { visible, inParty, locationId }: Omit<CharacterPosition, 'purseId'>) {
  if (!visible) return `While ${name} is hidden, their own player can’t open or play them either.`
  if (inParty || locationId === null) return undefined
  return `Other players can find out where ${name} is. To keep it secret, split off a group and hide its place.`
}

type PlacementFields = Record<
  keyof Pick<ReturnType<typeof characterPlacement>, 'inParty' | 'visible' | 'sheetVisible'>,
  boolean | undefined
> & { locationId: string | null | undefined }
