/*
 * Handles the requests to split the party that are settled when a session ends. The open ones are
 * picked from the campaign, shown as checkboxes, and each is then turned into a command that
 * approves or refuses it. The parent holds the list of declined ids, so a request counts as
 * applied unless its id is in there.
 */
import { findById } from '#model/base/index-of-id.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { ZoneRequest } from '#model/records/party/zone-request.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'

/** Who wants to leave the party once the evening is over; the end of the evening decides it. */
export function splitsAtSessionEnd({ journal }: CampaignTable): ZoneRequest[] {
  const requests = journal.world?.zoneRequests ?? []
  // A missing deadline is enough, whatever the mode: an open vote without one is included, an open
  // vote with one is not.
  return requests.filter(
    ({ status, mode, deadline }) => status === 'open' && (mode === 'session-end' || deadline === undefined),
  )
}

/**
 * Refusing depends on the mode: an unticked vote becomes "reject", an unticked request of another
 * mode "decline". Approval is the same for both.
 */
export function decideSplit({ id: requestId, mode }: ZoneRequest, isApplied: boolean): DeviceCommand {
  const action = isApplied ? 'approve' : mode === 'vote' ? 'reject' : 'decline'
  return { kind: 'zone-request-resolve', requestId, action }
}

interface SplitRequestsProps {
  table: CampaignTable
  requests: readonly ZoneRequest[]
  /** The ids of those who stay. */
  declined: readonly string[]
  /**
   * Receives the complete new list, not just the id that changed.
   */
  onChange: (declined: string[]) => void
}

/**
 * Ticking a box filters its id out of declined and unticking appends it, each time in a new array.
 * Purses or maps that cannot be found get a general wording.
 */
export function SplitRequests({ table, requests, declined, onChange }: SplitRequestsProps) {
  const { maps } = readWorld(table.journal.world)
  return (
    <fieldset>
      <legend className="label">{countOf(requests.length, 'party-split request')} for the session’s end</legend>
      {requests.map(({ id, purseId, toMapId, mode }) => (
        <CheckboxRow
          key={id}
          label={
            <>
              Apply: {findById(table.purses, purseId)?.name ?? 'A character'} <span className="arrow">→</span>{' '}
              {findById(maps, toMapId)?.name ?? 'another map'}
              <small className="hint">
                {' '}
                · {mode === 'vote' ? 'party vote' : 'wait until end of session'} · unticked: declined
              </small>
            </>
          }
          checked={!declined.includes(id)}
          onChange={(isApplied) => onChange(isApplied ? declined.filter((other) => other !== id) : [...declined, id])}
        />
      ))}
    </fieldset>
  )
}
