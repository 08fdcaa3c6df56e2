/*
 * Draws one party group as a card with its place, its members and their coins, and sends moves and
 * hiding to the ledger as commands. Both go through the one runner from useGroupAction, so they
 * share its busy flag and the error line at the foot of the card. The move form exists only while
 * isMoving is set, and a move that succeeds closes it. Merging is handed on: the card picks a
 * partner and gives the pair of ids to onMerge.
 */
import { useRef, useState } from 'react'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { formatCoins } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { mainGroupId } from '#model/records/party/party-group.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { groupPlaceCommand } from '#model/rules/party/group-move-command.ts'
import { partyLayoutFingerprint } from '#model/rules/party/group-members.ts'
import type { GroupSummary } from '#model/rules/party/group-summaries.ts'
import { mergeProblem } from '#model/rules/party/merge-groups.ts'
import { groupPlace } from '#model/rules/party/party-groups.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { locationChoices } from '#shell/location-options.tsx'
import { Badge } from '#ui/controls/badge.tsx'
import { Button, buttonClass } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { Form } from '#ui/controls/form.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { Person } from '#ui/icons/person.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { GroupBadge } from './group-marks.tsx'
import { companionTag } from './plan-split.ts'
import { useGroupAction } from './use-group-action.ts'

interface GroupCardProps {
  table: CampaignTable
  group: GroupSummary
  /**
   * Has to hold the very object passed as group, because the card leaves itself out by identity.
   * With a copy in the list, the group would count as one of its own possible partners.
   */
  groups: readonly GroupSummary[]
  onMerge: (groupIds: readonly string[]) => void
}

/** One group: where it is, who is with it, and where it goes next. */
export function GroupCard({ table, group, groups, onMerge }: GroupCardProps) {
  const { id, name, letter, where, travelling, locationId, shops, hidden, members } = group
  const { command } = useLedgerActions()
  // run gives back something falsy when the action did not go through, and move relies on that to
  // decide whether the form may close.
  const { isBusy, error, run } = useGroupAction()
  const [isMoving, setMoving] = useState(false)
  // The select works with strings, so '' stands for no particular place and becomes null when the
  // command is built. It starts as '' wherever the group is, and keeps the last choice after the
  // form closes.
  const [place, setPlace] = useState('')
  const opener = useRef<HTMLButtonElement>(null)
  // The key joins the group and the chosen place, as in 'scouts|mill', or 'scouts|' with no place.
  // Only a successful move calls renew, so a failed one leaves the id as it was for the next try.
  const { commandId, renew } = useCommandId(`${id}|${place}`)
  // A position tells the road from the sea in the status below. It also lets the form be sent for
  // the locationId the group already has: at 'mill' with 'mill' chosen the button is off, unless
  // there is a position.
  const { position } = groupPlace(table, id)
  const others = groups.filter((other) => other !== group)
  // The first other group in list order that mergeProblem has nothing against. An empty result
  // from it means the two can merge, any text is the reason why not.
  const partner = others.find((other) => !mergeProblem(table, [id, other.id]))
  // Travelling is looked at before the place, so a group under way never shows shops. A group
  // standing at a location gets the number of shops there. Without a location the status is the
  // same text as where, and the hint line leaves it out so that it isn't read twice.
  const status = travelling
    ? position
      ? 'On the road'
      : 'At sea'
    : locationId
      ? `${countOf(shops, 'shop')} here`
      : where

  const move = async () => {
    const moved = await run(
      () => command({ ...groupPlaceCommand(table, id, place || null), id: commandId }),
      `${name} moved.`,
    )
    // After a failure the form stays open with its chosen place, and the error line says why.
    if (!moved) return
    renew()
    setMoving(false)
    // The form had the focus, and the button is open to it again only after the next drawing.
    setTimeout(() => opener.current?.focus())
  }
  // The edit command carries name and colour as well, so they are sent unchanged beside the new
  // hidden value. The fingerprint is of the layout in the table this card was drawn from.
  const hide = (next: boolean) =>
    run(
      () =>
        command({
          kind: 'party-group-edit',
          before: partyLayoutFingerprint(table),
          groupId: id,
          name,
          colour: group.colour,
          hidden: next,
        }),
      next ? `${name}'s place is hidden from other groups' players.` : `${name}'s place is shown to the party.`,
    )

  // Without a partner the Merge button is off, and the line below gives the reason for the first
  // other group only; a group that is alone gets no line. The main group has no checkbox for
  // hiding its place.
  return (
    <article className="group-card" aria-label={`${name}, group ${letter}`}>
      <div className="group-card-head">
        <GroupBadge {...group} large />
        <div className="min-w-0">
          <h3 className="name">{name}</h3>
          <p>{where}</p>
          <p className="small hint">
            {[
              status !== where && status,
              members.length === 0 && 'nobody there now',
              hidden && "hidden from other groups' players",
            ]
              .filter(Boolean)
              .join(' · ')}
          </p>
        </div>
      </div>
      <ul className="lines mt-2">
        {members.map((purse) => {
          const tag = companionTag(table, purse, 'Companion')
          return (
            <li key={purse.id}>
              <span className="flex min-w-0 items-center gap-3">
                <Person name={purse.name} portrait={purse.portrait} small />
                <span>
                  {purse.name} {tag && <Badge>{tag}</Badge>}
                </span>
              </span>
              <span className="small hint">{formatCoins(purse.coins)}</span>
            </li>
          )
        })}
      </ul>
      <div className="group-card-acts">
        <Button
          ref={opener}
          variant="secondary"
          disabled={isBusy}
          aria-expanded={isMoving}
          onClick={() => setMoving(!isMoving)}
        >
          Move…
        </Button>
        <AppLink href="/maps" className={buttonClass('ghost')}>
          Map
        </AppLink>
        <Button variant="secondary" disabled={!partner} onClick={() => partner && onMerge([id, partner.id])}>
          Merge
        </Button>
      </div>
      {!partner && others[0] && <p className="small hint mt-2">{mergeProblem(table, [id, others[0].id])}</p>}
      {isMoving && (
        <Form className="mt-3 grid gap-3" onSend={move}>
          <SelectField
            label={`Move ${name} to`}
            hint="Moves the group at once: no time passes and nothing is charged. Far places go by journey."
            none="No particular place"
            options={locationChoices(readMarket(table.journal.market))}
            value={place}
            onChange={setPlace}
          />
          <Button
            type="submit"
            className="justify-self-start"
            disabled={isBusy || ((place || null) === locationId && !position)}
          >
            Move group here
          </Button>
        </Form>
      )}
      {id !== mainGroupId && (
        <CheckboxRow
          label="Hide this group's place from other groups' players"
          checked={hidden}
          disabled={isBusy}
          onChange={(next) => void hide(next)}
        />
      )}
      <ErrorLine>{error}</ErrorLine>
    </article>
  )
}
