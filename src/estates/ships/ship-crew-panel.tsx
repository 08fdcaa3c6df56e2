import { clsx } from 'clsx'
import { useLedgerValue, useSeat } from '#ledger/use-ledger.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { findById } from '#model/base/index-of-id.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import { mainGroupId } from '#model/records/party/party-group.ts'
import { characterPlacement } from '#model/rules/party/character-placement.ts'
import { landingGroup } from '#model/rules/fleet/board-ship.ts'
import { isAtShip } from '#model/rules/fleet/ship-presence.ts'
import { groupBadge } from '#model/rules/party/group-badge.ts'
import { groupMembers, groupShipId } from '#model/rules/party/group-members.ts'
import { pursesToChoose } from '#model/rules/party/party-funds.ts'
import { activeGroupId, activeGroups } from '#model/rules/party/party-groups.ts'
import { FormField } from '#ui/controls/form-field.tsx'
import { Select } from '#ui/controls/select.tsx'
import { Person } from '#ui/icons/person.tsx'
import { RecordField } from '../operations/form-fields.tsx'
import { PropertyCommandForm } from '../operations/property-command-form.tsx'
import { AskedAtProperty } from '../review/asked-at-property.tsx'
import type { ShipProps } from './ship-management.tsx'
import { useShipDraft } from './use-ship-draft.ts'

/** Who is aboard, and the way there and back. */
export function ShipCrewPanel(props: ShipProps) {
  const { holding } = props
  const isDm = useSeat().role === 'dm'
  const shown = useLedgerValue((table) => ({
    aboard: readFleet(table.journal.fleet)
      .aboard.filter(({ propertyId }) => propertyId === holding.id)
      .map(({ purseId }) => findById(table.purses, purseId) ?? { id: purseId, name: 'Shared character' }),
  }))
  if (!shown) return null
  const { aboard } = shown
  return (
    <>
      <div className={clsx('work-records', isDm && 'work-wide')}>
        <p className={aboard.length > 0 ? 'sr-only' : undefined}>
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

function CharacterBoardingForm({ holding, vessel }: ShipProps) {
  const seat = useSeat()
  const isDm = seat.role === 'dm'
  const plan = useShipDraft('boarding', holding.id, { purseId: seat.purseIds[0] })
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
  const chosen = people.find(({ value }) => value === plan.draft.purseId) ?? people[0]
  const staysApart = useLedgerValue((table) => {
    const entry = readFleet(table.journal.fleet).aboard.find(({ purseId }) => purseId === chosen?.value)
    const port = entry?.propertyId === holding.id && entry.returnInParty && holding.locationId
    return port ? landingGroup(table, entry, port) === undefined : false
  })
  const isElsewhere = useLedgerValue((table) => !chosen?.isAboard && !isAtShip(table, holding, chosen?.value))
  const action = chosen?.isAboard ? 'disembark' : 'board'
  const dmLabel = action === 'board' ? 'Board character' : 'Disembark character'
  return (
    <PropertyCommandForm
      title={isDm ? 'Move character aboard / ashore' : 'Request boarding / disembarking'}
      label={isDm ? dmLabel : 'Submit request'}
      disabled={vessel.mode === 'sailing' || !chosen}
      edit={plan}
      command={() => ({
        kind: 'ship-board',
        propertyId: holding.id,
        purseId: chosen?.value ?? '',
        action,
        before: plan.before,
      })}
    >
      <RecordField
        label="Boarding character"
        value={chosen?.value ?? ''}
        options={people}
        set={(purseId) => plan.change({ purseId })}
      />
      {vessel.mode === 'sailing' && <p className="small hint">Nobody boards or leaves a ship at sea.</p>}
      {isDm && staysApart && (
        <p className="small">
          The party is elsewhere: whoever lands here leaves it. Set “Party location” in the Market to this port first.
        </p>
      )}
      {isDm && isElsewhere && chosen && holding.locationId && vessel.mode !== 'sailing' && (
        <p className="small">
          {chosen.label} isn’t where the ship lies. Bring the party here first: set “Party location” in the Market to
          this port.
        </p>
      )}
      <p className="small hint">Only the DM approves placement. Boarding gives no control over another character.</p>
    </PropertyCommandForm>
  )
}

/** A whole group goes aboard. Those that split off stay a group there; of the main one, everybody boards for themselves. */
function GroupBoardingForm({ holding, vessel }: ShipProps) {
  const plan = useShipDraft('group-boarding', holding.id, { groupId: '' })
  const groups =
    useLedgerValue((table) =>
      // Those that split off come first: mostly, they are the travellers.
      [...activeGroups(table).map(({ id }) => id), mainGroupId].map((id) => {
        const ashore = id === mainGroupId ? groupMembers(table, id).map((purse) => purse.id) : []
        const away = id === mainGroupId && ashore.length === 0 ? fromMainGroup(table, holding.id) : []
        const isAboard = away.length > 0 || groupShipId(table, id) === holding.id
        return { ...groupBadge(table, id), isAboard, purseIds: [...ashore, ...away] }
      }),
    ) ?? []
  const chosen = groups.find(({ id }) => id === plan.draft.groupId) ?? groups[0]
  if (!chosen) return null
  return (
    <PropertyCommandForm
      title="Board a whole group"
      label={chosen.isAboard ? `Land ${chosen.name}` : `Board ${chosen.name} as a group`}
      disabled={vessel.mode === 'sailing'}
      submitDisabled={chosen.id === mainGroupId && chosen.purseIds.length === 0}
      edit={plan}
      command={() => {
        const action = chosen.isAboard ? ('disembark' as const) : ('board' as const)
        const terms = { propertyId: holding.id, action, before: plan.before }
        if (chosen.id !== mainGroupId) return { kind: 'ship-board-group', groupId: chosen.id, ...terms }
        return chosen.purseIds.map((purseId) => ({ kind: 'ship-board', purseId, ...terms }))
      }}
    >
      <FormField label="Group">
        <Select
          aria-label="Group to board"
          options={groups.map(({ id, name, letter }) => ({ value: id, label: `${name} (group ${letter})` }))}
          value={chosen.id}
          onChange={(groupId) => plan.change({ groupId })}
        />
      </FormField>
      <p className="small hint">
        The group stays in the party (balances, pool, fairness) and travels with the ship’s voyages; shops ashore are
        out of reach while sailing. Group A comes back together where it lands.
      </p>
    </PropertyCommandForm>
  )
}

/** Who is aboard and goes back to the main group. */
function fromMainGroup(table: CampaignTable, propertyId: string): string[] {
  return readFleet(table.journal.fleet).aboard.flatMap((entry) => {
    const isOfMain = entry.returnInParty && activeGroupId(table, entry.returnGroupId) === mainGroupId
    return entry.propertyId === propertyId && isOfMain ? entry.purseId : []
  })
}
