/*
 * Tells a player which groups their characters are in, who is away from the party and where the
 * other groups are, and lets them ask the DM to move their group. The panel sorts the groups by
 * the player's seat and passes one of them to the request form. The form sends a command that only
 * records a request, so the group stays where it is until the DM answers. While a request for the
 * group is pending, its state in the table takes the place of the fields.
 */
import { useCommandId } from '#ledger/use-command-id.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { useSeat, useTable } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { type GroupSummary, myAndOtherGroups, placePath } from '#model/rules/party/group-summaries.ts'
import { activeGroupId, isPartySplit, purseGroupId } from '#model/rules/party/party-groups.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { locationChoices } from '#shell/location-options.tsx'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { FoldSection } from '#ui/controls/fold-section.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { TextField } from '#ui/controls/text-field.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { GroupBadge } from './group-marks.tsx'
import { GroupMoves, WithdrawMove } from './group-moves.tsx'
import { useGroupAction } from './use-group-action.ts'

/** Where a player's character is while the party is split, and where the others are. */
export function PlayerGroupPanel() {
  const seat = useSeat()
  const table = useTable()
  if (seat.role !== 'player' || !table || !isPartySplit(table)) return null
  const { mine, others, away } = myAndOtherGroups(table, seat)
  // A player whose characters are in several groups sees a card for each, but the move form serves
  // only the first. With no group at all, for instance when everybody is away, own is undefined
  // and the form is left out.
  const [own] = mine
  // Returning an empty array from flatMap drops a member, so that the names in the result are
  // joined without gaps.
  const namesOf = ({ members }: GroupSummary, but: readonly string[] = []) =>
    members.flatMap(({ id, name }) => (but.includes(id) ? [] : name)).join(', ')
  return (
    <section aria-label="Your group" className="mb-8">
      {mine.map((group) => {
        // Leaves out the player's own characters. If nobody else is in the group, this is an empty
        // string and the card omits the "with" part.
        const company = namesOf(group, seat.purseIds)
        return (
          <div key={group.id} className="group-card group-card-head">
            <GroupBadge {...group} large />
            <p>
              <strong>You're with {group.name}</strong>
              <span className="small hint block">
                {group.where}
                {company && ` · with ${company}`}
              </span>
            </p>
          </div>
        )
      })}
      {away.map(({ id, ship, where }) => (
        <p key={id} className="group-card">
          <strong>{ship ? `You're aboard ${ship}` : "You're away from the party"}</strong>
          <span className="small hint block">{where}</span>
        </p>
      ))}
      <ul>
        {others.map((group) => (
          <li key={group.id} className="list-line group-row">
            <GroupBadge {...group} />
            <span className="name">
              {group.name}
              <span className="small hint">{` · ${group.where} · ${namesOf(group) || 'nobody there now'}`}</span>
            </span>
          </li>
        ))}
      </ul>
      {own && (
        <FoldSection title="Move your group" hint="Ask the DM.">
          <MoveRequestForm table={table} group={own} />
        </FoldSection>
      )}
      <GroupMoves table={table} />
    </section>
  )
}

/**
 * Asks for one group on behalf of one of the player's characters in it. The button stays off while
 * a command runs, without a place or a character to ask for, and when the chosen place is the one
 * where the group already is.
 */
function MoveRequestForm({ table, group }: { table: CampaignTable; group: GroupSummary }) {
  const { purseIds } = useSeat()
  const { command } = useLedgerActions()
  const { isBusy, error, run } = useGroupAction()
  // The draft is kept under the group's id, so what was typed for one group doesn't turn up in the
  // form of another.
  const edit = useDraft({
    form: `group-move/${group.id}`,
    subject: 'message to the DM',
    blank: () => ({ place: '', message: '' }),
  })
  const { place, message } = edit.draft
  // The id is tied to the group, the place and the message as typed, so a changed request isn't
  // sent under the id of an earlier one.
  const { commandId, renew } = useCommandId([group.id, place, message].join('|'))
  // The first of the player's characters whose group resolves to this one asks for it. The stored
  // group goes through activeGroupId before the comparison, because the id kept with a character
  // need not be that of a group that is active now.
  const asking = purseIds.find((purseId) => {
    const own = purseGroupId(table, purseId)
    return own !== undefined && activeGroupId(table, own) === group.id
  })
  // Looks for a pending request for this group from any of its players, not just this one. Another
  // player's request therefore hides the fields too, but only the player whose character asked can
  // withdraw it.
  const waiting = table.journal.world?.groupRequests?.find(
    ({ groupId, status }) => groupId === group.id && status === 'pending',
  )
  const isOwn = waiting !== undefined && purseIds.includes(waiting.purseId)
  const ask = async () => {
    // The handler checks this for itself and doesn't depend on the disabled button; it also
    // narrows the character's id to a string for the fields below.
    if (!asking || !place) return
    const text = message.trim()
    // The command's id doubles as the id of the request.
    const fields = { requestId: commandId, groupId: group.id, purseId: asking, locationId: place }
    const sent = await run(
      () => command({ kind: 'party-group-request', id: commandId, ...fields, ...(text && { message: text }) }),
      'Sent to the DM.',
    )
    // After a failure the id and the draft stay as they are, so the player can send the same
    // request again. Only a request that went through gets a new id for the next one and clears
    // the form.
    if (!sent) return
    renew()
    edit.discard()
  }
  return (
    <Form className="grid gap-3" onSend={ask}>
      <p className="small hint">Ask the DM. Nothing moves until the DM approves.</p>
      {waiting ? (
        <div className="flex flex-wrap items-center gap-3">
          <p>
            {isOwn ? 'Request sent' : `${findById(table.purses, waiting.purseId)?.name ?? 'Somebody'} has asked`} ·
            waiting: move to {placePath(table, waiting.locationId) || 'a place'}.
          </p>
          {isOwn && <WithdrawMove requestId={waiting.id} />}
        </div>
      ) : (
        <>
          <SelectField
            label="Where to"
            none="Choose a place"
            options={locationChoices(readMarket(table.journal.market))}
            {...edit.field('place')}
          />
          <TextField label="Message to the DM (optional)" {...edit.field('message')} maxLength={500} />
          <DraftNotice of={edit} />
          <Button
            type="submit"
            className="justify-self-start"
            disabled={isBusy || !place || !asking || place === group.locationId}
          >
            Ask the DM
          </Button>
        </>
      )}
      <p className="small hint">Far places go by journey: ask the DM to plan one for {group.name}.</p>
      <ErrorLine>{error}</ErrorLine>
    </Form>
  )
}
