/*
 * Brings campaign characters into an encounter and offers to take absent ones out again before the
 * fight begins. The menu adds party members directly and opens a dialog for everybody else, where
 * characters are found, ticked and given a side. Both ways end in the same join step, which
 * restores those who had left and skips those already fighting. Room is what the encounter's limit
 * leaves over, and it decides which choices are offered.
 */
import { useState } from 'react'
import { whoLeft } from '#ledger/encounters/encounter-request.ts'
import type { OpenEncounter } from '#ledger/encounters/use-open-encounter.ts'
import { useTable } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { joinNames } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Combatant } from '#model/records/encounters/combatant.ts'
import { type Encounter, mostCombatants } from '#model/records/encounters/encounter.ts'
import {
  absentCombatants,
  characterCombatant,
  otherCharacters,
  partyCombatants,
} from '#model/rules/encounters/party-combatants.ts'
import { withCombatants } from '#model/rules/encounters/with-combatants.ts'
import { Button } from '#ui/controls/button.tsx'
import { LinkButton } from '#ui/controls/text-button.tsx'
import { TickRows } from '#ui/controls/tick-rows.tsx'
import { SearchField } from '#ui/controls/search-field.tsx'
import { SegmentedControl } from '#ui/controls/segmented-control.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { ActionMenu, MenuItem } from '#ui/menus/action-menu.tsx'
import { matcher } from '#model/base/search.ts'
import { useIsCampaignOpen } from '../use-is-campaign-open.ts'

/**
 * The component changes nothing by itself: additions go through change, as a function of the
 * encounter at that moment.
 */
interface AddCharacterProps {
  id: string
  /** Where the encounter is kept. */
  code: string
  encounter: Encounter
  change: OpenEncounter['change']
}

/** The campaign's characters who don't fight yet, as their sheets tell: the party at once, all others out of a list. */
export function AddCharacter({ id, code, encounter: { combatants }, change }: AddCharacterProps) {
  const table = useTable()
  const [isChoosing, setChoosing] = useState(false)
  const isOpen = useIsCampaignOpen(code)
  // Characters come from the open campaign's table, so an encounter kept elsewhere gets no menu.
  // The hooks stand above this line because React needs them called at each render.
  if (!isOpen || !table) return null
  const missing = partyCombatants(table, combatants)
  const others = otherCharacters(table, combatants)
  // With 2 places left and 3 of the party missing, the menu leaves out “All 3” but still offers
  // each of them singly.
  const room = mostCombatants - combatants.length
  // A full encounter, or one that everybody has joined already, leaves nothing to choose.
  if (room <= 0 || missing.length + others.length === 0) return null
  const join = (joining: readonly Combatant[]) => {
    // Whoever fled comes back with their wounds and their turn: the sheet knows of neither.
    const left = whoLeft(id)
    // The record of one who left wins over the fresh one, except for the side: somebody who fled
    // as an enemy and is now added as an ally returns wounded, but as an ally.
    const all = joining.map((one) => ({ ...(findById(left, one.id) ?? one), side: one.side }))
    // Compared with the encounter as it is when the change applies, not as it was drawn. Somebody
    // who got in meanwhile would otherwise stand in the roster twice.
    change((now) =>
      withCombatants(
        now,
        all.filter((one) => !findById(now.combatants, one.id)),
      ),
    )
  }
  return (
    <>
      <ActionMenu label="Add character" align="start" trigger={<Button variant="secondary">Add character</Button>}>
        {missing.length > 1 && missing.length <= room && (
          <MenuItem label={`All ${missing.length}`} onSelect={() => join(missing)} />
        )}
        {missing.map((combatant) => (
          <MenuItem key={combatant.id} label={combatant.name} onSelect={() => join([combatant])} />
        ))}
        {others.length > 0 && <MenuItem label="People & NPCs…" onSelect={() => setChoosing(true)} />}
      </ActionMenu>
      <ThemedDialog open={isChoosing} onOpenChange={setChoosing} title="People & NPCs">
        <OtherCharacters
          table={table}
          others={others}
          room={room}
          onJoin={(joining) => {
            join(joining)
            setChoosing(false)
          }}
        />
      </ThemedDialog>
    </>
  )
}

/** Before the first turn, a prepared fight still has whoever is missing tonight. */
export function AbsentCharacters({
  encounter,
  onLeave,
}: {
  encounter: Encounter
  onLeave: (ids: Set<string>) => void
}) {
  const table = useTable()
  // As soon as somebody has the turn, or while there is no table, the list is empty and the line
  // goes away.
  const absent = table && encounter.activeId === '' ? absentCombatants(table, encounter.combatants) : []
  if (absent.length === 0) return null
  return (
    <div role="status" className="battle-behind">
      Not with the party: {joinNames(absent.map(({ name }) => name))}.
      <LinkButton onClick={() => onLeave(new Set(absent.map(({ id }) => id)))}>Leave them out</LinkButton>
    </div>
  )
}

interface OtherCharactersProps {
  table: CampaignTable
  /**
   * Taken from the rule's own return type, so the rows here follow when its shape changes.
   */
  others: ReturnType<typeof otherCharacters>
  room: number
  onJoin: (joining: readonly Combatant[]) => void
}

/**
 * Holds search, ticks and side for the dialog. Nothing reaches the encounter until the button
 * hands the finished combatants to onJoin.
 */
function OtherCharacters({ table, others, room, onJoin }: OtherCharactersProps) {
  const [query, setQuery] = useState('')
  // Only ids are kept, so the records to add are looked up afresh from others at each render.
  const [ticked, setTicked] = useState<readonly string[]>([])
  // One side holds for all who are ticked; a mixed group takes two rounds through the dialog.
  const [side, setSide] = useState<Combatant['side']>('enemy')
  const match = matcher(query)
  // The name and the place are both searched, so a town's name brings up those who are there.
  const found = others.filter(({ purse, place }) => match(purse.name, place))
  // Picked out of others, not out of found: ticking Zoe and then searching for somebody else still
  // leaves her among those to add, and the button goes on saying “Add 1”. An id that is no longer
  // in others drops out by itself.
  const joining = others.filter(({ purse }) => ticked.includes(purse.id))
  return (
    <div className="grid gap-3">
      <SearchField label="Find somebody" placeholder="Name or place" value={query} onChange={setQuery} />
      <div className="battle-people">
        <TickRows
          rows={found.map(({ purse: { id, name }, isNear, place }) => ({
            id,
            name,
            hint: isNear ? `${place} · Nearby` : place,
          }))}
          ticked={ticked}
          onTick={setTicked}
        />
      </div>
      {found.length === 0 && <p className="hint">Nobody matches.</p>}
      <DialogFoot>
        <SegmentedControl label="Side" value={side} onChange={setSide} options={{ enemy: 'Enemies', ally: 'Allies' }} />
        <Button
          disabled={joining.length === 0 || joining.length > room}
          onClick={() => onJoin(joining.map(({ purse }) => ({ ...characterCombatant(table, purse), side })))}
        >
          {joining.length > 0 ? `Add ${joining.length}` : 'Add'}
        </Button>
      </DialogFoot>
    </div>
  )
}
