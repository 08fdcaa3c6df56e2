/*
 * Shows who is aboard a ship and which requests wait, and holds the forms that move people aboard
 * or ashore. Nobody picks the direction: each form derives it from where the chosen character or
 * group is now. Single characters move by a ship-board command; the DM's group form sends either
 * one command for the group or a list of single ones. Both forms send a fingerprint of the ship as
 * `before`, and both are disabled while it sails.
 */
import { useState } from 'react'
import { clsx } from 'clsx'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { findById } from '#model/base/index-of-id.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import { mainGroupId } from '#model/records/party/party-group.ts'
import { characterPlacement } from '#model/rules/party/character-placement.ts'
import { shipFingerprint } from '#model/rules/fleet/ship-fingerprint.ts'
import { isAtShip } from '#model/rules/fleet/ship-presence.ts'
import { groupBadge } from '#model/rules/party/group-badge.ts'
import { groupMembers, groupShipId } from '#model/rules/party/group-members.ts'
import { pursesToChoose } from '#model/rules/party/party-funds.ts'
import { activeGroupId, activeGroups } from '#model/rules/party/party-groups.ts'
import { SearchSelectField } from '#ui/controls/search-select.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { Person } from '#ui/icons/person.tsx'
import { PropertyCommandForm } from '../operations/property-command-form.tsx'
import { AskedAtProperty } from '../review/asked-at-property.tsx'
import type { ShipProps } from './ship-management.tsx'
import { Whereabouts } from './whereabouts.tsx'

/** Who is aboard, and the way there and back. */
export function ShipCrewPanel(props: ShipProps) {
  const { holding } = props
  const isDm = useSeat().role === 'dm'
  // Somebody whose purse isn't found still counts as aboard, under a general name. Such an entry
  // has no portrait, which is why the list below tests for that field.
  const shown = useLedgerValue((table) => ({
    aboard: readFleet(table.journal.fleet)
      .aboard.filter(({ propertyId }) => propertyId === holding.id)
      .map(({ purseId }) => findById(table.purses, purseId) ?? { id: purseId, name: 'Shared character' }),
  }))
  if (!shown) return null
  const { aboard } = shown
  // The names are written twice: as a sentence for screen readers, and as a list of portraits that
  // is hidden from them. With nobody aboard, the sentence loses its read-aloud class and says
  // "None".
  return (
    <>
      <div className={clsx('work-records', isDm && 'work-wide')}>
        <p className={aboard.length > 0 ? 'read-aloud' : undefined}>
          Aboard: {aboard.map(({ name }) => name).join(', ') || 'None'}.
        </p>
        {aboard.length > 0 && (
          <ul className="mates" aria-hidden>
            {aboard.map((person) => (
              <li key={person.id}>
                <Person name={person.name} portrait={'portrait' in person ? person.portrait : undefined} />
                {person.name}
              </li>
            ))}
          </ul>
        )}
        <p className="small hint">Characters left aboard travel with the ship; characters ashore remain in place.</p>
        {isDm ? <AskedAtProperty kind="boarding" propertyId={holding.id} /> : <OwnRequests holding={holding} />}
      </div>
      <div className={clsx(isDm && 'ship-slips work-wide')}>
        <CharacterBoardingForm {...props} />
        {isDm && <GroupBoardingForm {...props} />}
      </div>
    </>
  )
}

/** What this player's characters asked for and the DM hasn't answered. */
function OwnRequests({ holding }: Pick<ShipProps, 'holding'>) {
  // Keeps to this ship and to requests still pending; an answered one drops out as soon as its
  // status changes.
  const requests = useLedgerValue(({ purses, journal }) =>
    readFleet(journal.fleet)
      .boarding.filter(({ status, propertyId }) => status === 'pending' && propertyId === holding.id)
      .map(({ id, purseId, action }) => ({ id, action, name: findById(purses, purseId)?.name ?? 'Shared character' })),
  )
  return requests?.map(({ id, action, name }) => (
    <p key={id}>
      {name}: {action} {holding.name} · awaiting review
    </p>
  ))
}

/**
 * DM and player send the same command from here; only the title and the button's label differ by
 * role.
 */
function CharacterBoardingForm({ holding, vessel }: ShipProps) {
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  // Read from the ledger as it stands, so the command tells which state of the ship its sender had
  // on screen.
  const before = useLedgerValue((table) => shipFingerprint(table, holding.id)) ?? ''
  // Holds only the wish. Whether that purse can be chosen is settled against the list below.
  const [purseId, choosePurse] = useState(seat.purseIds[0])
  const people =
    useLedgerValue((table) =>
      pursesToChoose(table, seat)
        .filter(({ kind }) => kind === 'character')
        .map((purse) => ({
          value: purse.id,
          label: purse.name,
          isAboard: characterPlacement(table, purse).shipId === holding.id,
        })),
    ) ?? []
  // Falls back to the first character if the wished one isn't on the list, for instance because
  // the seat's first purse is no character. With an empty list it is undefined, and the form is
  // disabled.
  const chosen = people.find(({ value }) => value === purseId) ?? people[0]
  // Only being aboard this very ship leads to disembarking; somebody placed on another ship is
  // offered boarding here.
  const action = chosen?.isAboard ? 'disembark' : 'board'
  const dmLabel = action === 'board' ? 'Board character' : 'Disembark character'
  return (
    <PropertyCommandForm
      title={isDm ? 'Move character aboard / ashore' : 'Request boarding / disembarking'}
      label={isDm ? dmLabel : 'Submit request'}
      disabled={vessel.mode === 'sailing' || !chosen}
      edit={null}
      command={() => ({
        kind: 'ship-board',
        propertyId: holding.id,
        purseId: chosen?.value ?? '',
        action,
        before,
      })}
    >
      <SearchSelectField
        label="Boarding character"
        value={chosen?.value ?? ''}
        options={people}
        onChange={choosePurse}
      />
      {vessel.mode === 'sailing' && <p className="small hint">Nobody boards or leaves a ship at sea.</p>}
      {chosen && <Whereabouts holding={holding} name={chosen.label} purseId={chosen.value} />}
      <p className="small hint">Only the DM approves placement. Boarding gives no control over another character.</p>
    </PropertyCommandForm>
  )
}

/** A whole group goes aboard. Those that split off stay a group there; of the main one, everybody boards for themselves. */
function GroupBoardingForm({ holding, vessel }: ShipProps) {
  const before = useLedgerValue((table) => shipFingerprint(table, holding.id)) ?? ''
  const [groupId, chooseGroup] = useState('')
  const groups =
    useLedgerValue((table) =>
      // Those that split off come first: mostly, they are the travellers.
      [...activeGroups(table).map(({ id }) => id), mainGroupId].map((id) => {
        // If any member is at the ship, the form deals with the members. Only if none is does it
        // look for those who went aboard alone and would return to this group.
        const members = groupMembers(table, id).map((purse) => purse.id)
        const isHere = members.some((purseId) => isAtShip(table, holding, purseId))
        const away = isHere ? [] : whoReturnsTo(table, holding.id, id)
        // Returning travellers make the group count as aboard and replace its members, so that
        // they alone are landed. If nobody of the main group is at the ship and two of its people
        // are aboard, the form offers "Land" and sends two commands. A group that split off goes
        // by one command, unless it has such travellers.
        return {
          ...groupBadge(table, id),
          isAboard: away.length > 0 || groupShipId(table, id) === holding.id,
          goesTogether: id !== mainGroupId && away.length === 0,
          purseIds: away.length > 0 ? away : members,
        }
      }),
    ) ?? []
  // Until a group is picked, or if the picked one is gone, the first on the list counts.
  const chosen = groups.find(({ id }) => id === groupId) ?? groups[0]
  // The list includes the main group whenever the ledger gives a value, so this happens only while
  // there is none.
  if (!chosen) return null
  // Stands for the whole group in the line on whereabouts. If there is no first, nobody would be
  // moved, and submitting is disabled.
  const [first] = chosen.purseIds
  return (
    <PropertyCommandForm
      title="Board a whole group"
      label={chosen.isAboard ? `Land ${chosen.name}` : `Board ${chosen.name} as a group`}
      disabled={vessel.mode === 'sailing'}
      submitDisabled={first === undefined}
      edit={null}
      command={() => {
        // The direction is worked out when the command is built, from the same entry that labels
        // the button. `as const` keeps the two words as literal types once they pass through the
        // shared terms.
        const action = chosen.isAboard ? ('disembark' as const) : ('board' as const)
        const terms = { propertyId: holding.id, action, before }
        if (chosen.goesTogether) return { kind: 'ship-board-group', groupId: chosen.id, ...terms }
        // All these commands carry the same fingerprint, taken before the first of them is carried
        // out.
        return chosen.purseIds.map((purseId) => ({ kind: 'ship-board', purseId, ...terms }))
      }}
    >
      <SelectField
        label="Group"
        aria-label="Group to board"
        options={groups.map(({ id, name, letter }) => ({ value: id, label: `${name} (group ${letter})` }))}
        value={chosen.id}
        onChange={chooseGroup}
      />
      {first !== undefined && <Whereabouts holding={holding} name={chosen.name} purseId={first} />}
      <p className="small hint">
        The group stays in the party (balances, pool, fairness) and travels with the ship’s voyages; shops ashore are
        out of reach while sailing. Group A comes back together where all of it lands. If some stay ashore, split the
        travellers off first: then they stay a group wherever they land.
      </p>
    </PropertyCommandForm>
  )
}

/** Who went aboard alone and goes back to a group. */
function whoReturnsTo(table: CampaignTable, propertyId: string, groupId: string): string[] {
  // Filters and maps in one pass: an empty array adds nothing, a purse id adds one entry.
  return readFleet(table.journal.fleet).aboard.flatMap((entry) => {
    // The group noted for the return is passed through activeGroupId before it is compared, so the
    // group it resolves to counts, not the stored id. Entries without returnInParty belong to no
    // group here.
    const isOfGroup = entry.returnInParty && activeGroupId(table, entry.returnGroupId) === groupId
    return entry.propertyId === propertyId && isOfGroup ? entry.purseId : []
  })
}
