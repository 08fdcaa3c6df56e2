/*
 * Lays out what a planned split would do before the DM confirms it. Each group gets a section with
 * its place, its members and the number of shops there, followed by fixed lists of what changes
 * and what doesn't. It keeps no state: hiding a group, going back and confirming are all passed to
 * the dialog through callbacks, and the groups come back with the new values on the next render.
 */
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { locationChain } from '#model/records/places/location-chain.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { characterPlacement } from '#model/rules/party/character-placement.ts'
import { awayCharacters, downtimeReturnLabel, groupPlaceLabel, placePath } from '#model/rules/party/group-summaries.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { DialogFoot } from '#ui/dialogs/themed-dialog.tsx'
import { FactRow } from '#ui/lists/fact-row.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { GroupChip } from './group-marks.tsx'
import { type DraftGroup, moves } from './plan-split.ts'

interface SplitConfirmationProps {
  table: CampaignTable
  /**
   * The groups that already exist are among them, not just the planned ones. Only those with a
   * planned part get the checkbox for hiding.
   */
  groups: readonly DraftGroup[]
  isBusy: boolean
  error: string
  /**
   * The key is that of the planned group. The checkbox passes group.id, which works because
   * draftGroups uses the key as the id of a planned group.
   */
  onHide: (key: string, hidden: boolean) => void
  onBack: () => void
  onConfirm: () => void
}

/**
 * The texts serve as React keys in Points, so none may occur twice in the same list.
 */
const changes = [
  'One map marker per group.',
  "Shops, services and NPCs nearby follow each character's group.",
  'Journeys move one group.',
]
const same = [
  'Everyone is still in the party.',
  'Party balances and companion funds stay visible to all members.',
  'Everyone can claim from the treasure pool and receives coin splits.',
  'Fairness compares all of them.',
  'One campaign clock; nothing is charged.',
]

/** What comes of a split, before it is done. */
export function SplitConfirmation(props: SplitConfirmationProps) {
  const { table, groups, isBusy, error, onHide, onBack, onConfirm } = props
  return (
    <>
      {groups.map((group) => (
        <section key={group.id} className="group-card">
          <h3 className="name">
            <GroupChip {...group} text={group.name} />
          </h3>
          <GroupFacts table={table} group={group} />
          {group.planned && (
            <CheckboxRow
              label={`Hide this group's place from other groups' players (they see "Elsewhere")`}
              checked={group.planned.hidden}
              disabled={isBusy}
              onChange={(hidden) => onHide(group.id, hidden)}
            />
          )}
        </section>
      ))}
      <div className="mt-4 grid gap-4 sm:grid-cols-2">
        <Points title="Changes" points={changes} />
        <Points title="Stays the same" points={same} />
      </div>
      {awayCharacters(table)
        .filter((purse) => downtimeReturnLabel(table, purse))
        .map(({ id, name }) => (
          <p key={id} className="small hint mt-3">
            {name} is on downtime and isn't in any group. When it ends, {name} returns to the group whose place it was
            started from.
          </p>
        ))}
      <DialogFoot>
        <ErrorLine>{error}</ErrorLine>
        <Button variant="secondary" disabled={isBusy} onClick={onBack}>
          Back
        </Button>
        <Button disabled={isBusy} onClick={onConfirm}>
          Split the party
        </Button>
      </DialogFoot>
    </>
  )
}

/**
 * Describes one group as it would be after the split. The place falls back to the label of the
 * group in from when the location has no path, for instance when there is no location at all.
 */
function GroupFacts({ table, group }: { table: CampaignTable; group: DraftGroup }) {
  const { from, locationId, members } = group
  const market = readMarket(table.journal.market)
  // A shop counts if its place is anywhere in the chain of the group's place, not only if the two
  // are equal: with a chain of the ids a, b and c, a shop at b counts and one at d doesn't. The
  // check for both values comes first, so a group without a location has 0 shops, even if some
  // shops have no place either.
  const isThere = (shopPlace: string | null | undefined) =>
    Boolean(locationId && shopPlace && locationChain(market, locationId).some(({ id }) => id === shopPlace))
  // The note after the place comes from moves: one member who is now somewhere else is enough for
  // "moved at once". A group that existed before the split has no planned part, so it reads
  // "stays".
  return (
    <dl className="lines group-facts">
      <FactRow label="Where">
        {placePath(table, locationId) || groupPlaceLabel(table, from)}
        {moves(table, group) ? ' (moved at once, no time passes)' : ' (stays)'}
      </FactRow>
      <FactRow label="Members">
        {members.map((purse, index) => (
          <span key={purse.id}>
            {purse.name}
            {!characterPlacement(table, purse).visible && (
              <>
                {' '}
                <Badge>DM only</Badge>
              </>
            )}
            {index < members.length - 1 && ', '}
          </span>
        ))}
      </FactRow>
      <FactRow label="Shops there">{table.shops.filter((shop) => isThere(shop.locationId)).length}</FactRow>
    </dl>
  )
}

function Points({ title, points }: { title: string; points: readonly string[] }) {
  return (
    <section>
      <h3 className="caps">{title}</h3>
      <ul className="small list-disc pl-5">
        {points.map((point) => (
          <li key={point}>{point}</li>
        ))}
      </ul>
    </section>
  )
}
