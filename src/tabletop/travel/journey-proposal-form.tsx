/*
 * Turns a drawn route into a journey record and sends it on: a player's goes out as a request, the
 * DM's either as a draft or straight into a prepared review. The outer component owns the id for
 * the next new journey, and the inner form builds the record afresh on each render from the route,
 * the open journey and the message draft. An open journey that may be edited is updated under its
 * own id; one that may not be edited replaces the form with a notice. For a review the journey has
 * to be saved before its downtime is planned.
 */
import { useState } from 'react'
import { findById } from '#model/base/index-of-id.ts'
import { sameCanonical } from '#model/base/canonical-json.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { openJourneyStatuses } from '#model/records/party/journey.ts'
import type { MapRecord } from '#model/records/world/map-record.ts'
import { measureJourneyRoute, minutesToDays } from '#model/rules/maps/measure.ts'
import { groupBadge } from '#model/rules/party/group-badge.ts'
import { actorGroupIds } from '#model/rules/party/group-members.ts'
import { isPartySplit } from '#model/rules/party/party-groups.ts'
import { isUnderWay, journeysOf } from '#model/rules/travel/journeys.ts'
import { randomId } from '#contract/cryptography.ts'
import { runCommand } from '#ledger/run.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { FormMessages } from '#shell/form-messages.tsx'
import type { Seat } from '#storage/device/seat.ts'
import { Button } from '#ui/controls/button.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { LongTextField } from '#ui/controls/text-field.tsx'
import {
  type DrawnRoute,
  journeyDowntimePlan,
  journeyFromRoute,
  resetJourneyProposal,
  saveJourney,
} from './journey-changes.ts'
import { openJourneyFor } from './open-journey.ts'
import { useJourneyAction } from './use-journey-action.ts'

interface JourneyProposalFormProps {
  table: CampaignTable
  seat: Seat
  map: MapRecord
  route: DrawnRoute
  /**
   * The choice lives with the caller: the select only reports a new id through chooseGroup, and
   * this form follows when the prop changes.
   */
  chosenGroup?: string | undefined
  chooseGroup?: (groupId: string) => void
  /** Hears that the way was handed on, and for the DM that its review is prepared. */
  onSent: (reviewId?: string) => void
}

/** Makes a journey out of a way: a player asks for it, the DM reviews it. */
export function JourneyProposalForm(props: JourneyProposalFormProps) {
  // The id exists before anything is saved, so sending again after a failure writes to the same
  // journey instead of adding a second.
  const [newId, setNewId] = useState(randomId)
  // Nothing is found until the journey with this id is saved. While its status stays open the id
  // is kept, so further changes go to the same record.
  const sent = findById(journeysOf(props.table), newId)
  // Once it has been answered or taken back, what is sent next is another one.
  if (sent && !openJourneyStatuses.includes(sent.status)) setNewId(randomId())
  // The key makes React mount a new form when the id changes, so notices and errors of the
  // answered journey don't carry over.
  return <ProposalForm key={newId} newId={newId} {...props} />
}

function ProposalForm(props: JourneyProposalFormProps & { newId: string }) {
  const { table, seat, map, route, chosenGroup, chooseGroup, onSent, newId } = props
  const isDm = seat.role === 'dm'
  const { isBusy, error, notice, run, send } = useJourneyAction()
  // Group, requester and open journey come from one lookup, so they belong together; the code
  // below must use this groupId and not chosenGroup, which may be undefined.
  const { groupId, requester, journey: open, isEditable } = openJourneyFor(table, seat, chosenGroup)
  // The draft is named after the group, so switching groups switches to another message. What is
  // stored comes from the open journey only if it may be edited.
  const edit = useDraft({
    form: `journey-message/${groupId}`,
    subject: 'message to the DM',
    stored: { message: (isEditable && open?.message) || '' },
  })
  const group = groupBadge(table, groupId)
  const isSplit = isPartySplit(table)

  const groups = actorGroupIds(table, seat).map((id) => groupBadge(table, id))
  // With a single group to act for there is nothing to choose, and a hint in the form names that
  // group instead.
  const choice = isSplit && groups.length > 1 && (
    <SelectField
      label="Journey for"
      options={groups.map(({ id, name, letter }) => ({ value: id, label: `${name} (group ${letter})` }))}
      value={groupId}
      onChange={(value) => chooseGroup?.(value)}
    />
  )
  // The select stays above the notice, so somebody who acts for several groups can still switch to
  // one that is free.
  if (open && !isEditable)
    return (
      <div className="route-part">
        {choice}
        <p>
          {isUnderWay(open)
            ? `${isSplit ? group.name : 'The party'} is already on a journey. Stop it before planning another.`
            : 'A journey is already waiting for the DM.'}
        </p>
      </div>
    )
  // The check is for undefined alone. Past it, requester is known to be set and can stand in for
  // requestedBy below.
  if (requester === undefined) return <p>Join with a character to propose a journey.</p>

  const base = open ?? null
  // An existing journey keeps its id and its requester, so a DM who edits a player's request
  // doesn't become its owner. The DM has no message field here, so the stored message is passed on
  // unchanged; a player's comes from the draft.
  const journey = journeyFromRoute(table, route, map, {
    id: base?.id ?? newId,
    requestedBy: base?.requestedBy ?? requester,
    message: isDm ? base?.message : edit.draft.message,
    groupId,
    base: open,
  })
  const save = () => saveJourney(base, journey)
  // Settles the message draft as part of a player's success step, so a failed attempt keeps what
  // was typed. The DM's buttons skip this, since they don't edit the draft.
  const sent = () => {
    edit.settle()
    onSent()
  }
  const review = async () => {
    // Saves only when there is something new: no stored journey yet, or one that differs from the
    // stored journey after a reset. The wait matters, because the plan that follows refers to this
    // journey.
    if (!base || !sameCanonical(journey, resetJourneyProposal(base))) await runCommand(save())
    const { durationMinutes } = measureJourneyRoute(map, journey)
    // The plan wants whole days, so the measured minutes are converted first. The returned promise
    // lets run wait for this second command before onSent opens the review.
    return runCommand(journeyDowntimePlan(table, journey, minutesToDays(durationMinutes)))
  }
  return (
    <>
      {choice}
      {isSplit && groups.length === 1 && (
        <p className="small hint">Journey for {group.name}; the other groups stay where they are.</p>
      )}
      {!isDm && <DraftNotice of={edit} />}
      {!isDm && (
        <LongTextField label="Message to the DM (optional)" maxLength={500} rows={2} {...edit.field('message')} />
      )}
      <div className="route-send">
        {isDm ? (
          <>
            <Button disabled={isBusy} onClick={() => void run(review, () => onSent(journey.id))}>
              Review journey…
            </Button>
            <Button
              variant="outline"
              disabled={isBusy}
              onClick={() => void send(save, () => onSent(), 'Draft saved in the Review Inbox.')}
            >
              Save draft
            </Button>
          </>
        ) : (
          <Button disabled={isBusy} onClick={() => void send(save, sent, "Sent to the DM's Review Inbox.")}>
            {base ? 'Update request' : 'Send to the DM'}
          </Button>
        )}
        <FormMessages error={error} notice={notice} />
      </div>
    </>
  )
}
