/*
 * Leads the DM through a split: a form for the groups and their members, a confirmation and a
 * receipt. The draft is the only thing that is edited; the groups, the problems and the command
 * are derived from it and the current table on each render. Going on to the confirmation stores a
 * fingerprint of the party's layout, which is sent with the command. Once the command succeeds,
 * the receipt takes over the dialog and the draft is discarded.
 */
import { type ReactNode, useState } from 'react'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { formatCampaignMinute } from '#model/base/campaign-time-text.ts'
import { countOf } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { mainGroupId } from '#model/records/party/party-group.ts'
import { readMarket } from '#model/records/places/market-state.ts'
import { campaignMinute } from '#model/rules/finance/campaign-minute.ts'
import { isAlone } from '#model/rules/party/character-placement.ts'
import { characterLocationId } from '#model/rules/party/character-location.ts'
import { partyLayoutFingerprint } from '#model/rules/party/group-members.ts'
import { awayCharacters, downtimeReturnLabel, placePath } from '#model/rules/party/group-summaries.ts'
import { isPartySplit } from '#model/rules/party/party-groups.ts'
import { DraftNotice } from '#shell/drafts/draft-notice.tsx'
import { useDraft } from '#shell/drafts/use-draft.ts'
import { locationChoices } from '#shell/location-options.tsx'
import { Button } from '#ui/controls/button.tsx'
import { Form } from '#ui/controls/form.tsx'
import { SelectField } from '#ui/controls/select.tsx'
import { TextButton } from '#ui/controls/text-button.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { AwayCharacters } from './away-characters.tsx'
import { GroupEditor, GroupRow } from './group-marks.tsx'
import {
  companionTag,
  currentGroup,
  type DraftGroup,
  draftGroups,
  firstDraft,
  groupableCharacters,
  homeOf,
  mayAddGroup,
  type PlannedGroup,
  plannedGroup,
  type SplitDraft,
  splitCommand,
  splitProblems,
  type SplitReceipt,
  splitReceipt,
} from './plan-split.ts'
import { SplitConfirmation } from './split-confirmation.tsx'
import { SplitDone } from './split-done.tsx'
import { useGroupAction } from './use-group-action.ts'

/**
 * The order matters, because the current step is found by its index: 0 and 1 come from step, and 2
 * stands for a receipt.
 */
const steps = ['Groups', 'Confirm', 'Done'] as const

/** The party splits in three steps: who goes where, a look at what comes of it, and the receipt. */
export function PartySplitDialog({ table, onClose }: { table: CampaignTable; onClose: () => void }) {
  const { command } = useLedgerActions()
  const { isBusy, error, run } = useGroupAction()
  // The starting draft depends on the table: firstDraft brings one planned group, in a colour that
  // isn't taken if there is one left.
  const edit = useDraft({ form: 'party-split', subject: 'group', blank: () => firstDraft(table) })
  const { draft, setDraft } = edit
  /** The layout that was reviewed: another one is never split unseen. */
  const [before, setBefore] = useState<string>()
  // Once set, this wins over step in the title, the list of steps and the content. It is never
  // cleared, so the dialog ends with the receipt.
  const [receipt, setReceipt] = useState<SplitReceipt>()
  // Holds the existing groups first and then the planned ones, with their letters and members.
  // Since it is worked out anew on each render, a change to the table by somebody else shows up
  // here while the dialog is open.
  const groups = draftGroups(table, draft)
  // There is no separate state for the step: having a fingerprint means being at the confirmation,
  // and Back returns to the form by clearing it. The draft isn't touched by that.
  const step = before === undefined ? 0 : 1
  // The empty string only fills the field during the first step. The command is sent from the
  // confirmation alone, and by then the fingerprint is there.
  const input = { ...splitCommand(table, draft, groups), before: before ?? '' }
  // The id is tied to the whole content of the command, including the fingerprint. Hiding a group
  // at the confirmation changes the content and with it the key, so a different split doesn't go
  // out under the same id. During the first step the key is empty, so typing in the form doesn't
  // affect it.
  const { commandId } = useCommandId(step === 1 ? JSON.stringify(input) : '')

  const save = async () => {
    const at = formatCampaignMinute(campaignMinute(parseFinance(table.journal.finance)))
    // The lines must be made from the table as it was before the split. They tell "moved to" from
    // "stays at" by comparing a group's place with where its members are, and after the split the
    // two would agree.
    const lines = splitReceipt(table, groups)
    // If the command fails, neither the receipt nor the draft changes: the confirmation stays open
    // with the error, and the DM can try again or go back.
    if (await run(() => command({ ...input, id: commandId }), 'The party is split.')) {
      setReceipt({ id: commandId, at, lines })
      edit.discard()
    }
  }
  const count = groups.length
  const start = isPartySplit(table) ? 'Split off a group' : 'Split the party'
  // The count includes the groups that stay. A party that isn't split yet and has one planned
  // group is asked about 2 groups, because the main group is one of them.
  const title = receipt ? 'The party is split' : step === 1 ? `Split the party into ${countOf(count, 'group')}?` : start
  return (
    <ThemedDialog open title={title} onOpenChange={(open) => !open && onClose()}>
      <ol className="group-steps" aria-label="Steps">
        {steps.map((name, index) => (
          <li key={name} aria-current={index === (receipt ? 2 : step) ? 'step' : undefined}>
            {name}
          </li>
        ))}
      </ol>
      {receipt ? (
        <SplitDone receipt={receipt} onClose={onClose} />
      ) : step === 1 ? (
        <SplitConfirmation
          table={table}
          groups={groups}
          isBusy={isBusy}
          error={error}
          onHide={(key, hidden) => setDraft(withPlanned(draft, key, { hidden }))}
          onBack={() => setBefore(undefined)}
          onConfirm={() => void save()}
        />
      ) : (
        <GroupsStep
          table={table}
          draft={draft}
          groups={groups}
          onChange={setDraft}
          onReview={() => setBefore(partyLayoutFingerprint(table))}
          notice={<DraftNotice of={edit} />}
          onClose={() => {
            // Only Cancel in the form throws the draft away. Closing the dialog itself calls just
            // onClose and leaves the draft undiscarded.
            edit.discard()
            onClose()
          }}
        />
      )}
    </ThemedDialog>
  )
}

/**
 * Returns a new draft in which one planned group has the changes. A key that belongs to no planned
 * group changes nothing, which choose relies on when somebody is put back into an existing group.
 */
function withPlanned(draft: SplitDraft, key: string, changes: Partial<PlannedGroup>): SplitDraft {
  return { ...draft, planned: draft.planned.map((group) => (group.key === key ? { ...group, ...changes } : group)) }
}

/** Where somebody is who has no group. */
function aloneText(table: CampaignTable, purse: Purse): string | undefined {
  if (!isAlone(table, purse)) return undefined
  // The filter drops an empty path, so that the text is then just "Alone", without a dot at the
  // end.
  return ['Alone', placePath(table, characterLocationId(table, purse))].filter(Boolean).join(' · ')
}

interface GroupsStepProps {
  table: CampaignTable
  draft: SplitDraft
  /**
   * Must be derived from the same table and draft as the other two props, since the problems and
   * the members shown are worked out from all three.
   */
  groups: readonly DraftGroup[]
  onChange: (draft: SplitDraft) => void
  onReview: () => void
  notice: ReactNode
  onClose: () => void
}

/**
 * The form of the first step. It holds no state: each change builds a whole new draft and passes
 * it to onChange, and the result comes back through the props.
 */
function GroupsStep({ table, draft, groups, onChange, onReview, notice, onClose }: GroupsStepProps) {
  const { main, planned, chosen } = draft
  // Includes the colours of existing groups, so that a new group begins with one that is still
  // free.
  const colours = groups.map(({ colour }) => colour)
  const problems = splitProblems(table, draft, groups)
  // Puts a character into a group, and can set the group's place along with it. The place is
  // filled in only if the character is alone, the group is a planned one without members and no
  // place was chosen for it.
  const choose = (purse: Purse, groupId: string) => {
    const group = groups.find(({ id }) => id === groupId)
    // Whoever is somewhere alone and begins a group stays there.
    const place = isAlone(table, purse) && group?.members.length === 0 && group.planned?.locationId === ''
    // Say that somebody alone at place p is the first to be put into group B: B then gets p as its
    // place. A second person who joins B doesn't change it, because B has a member by then. A
    // character without a location leaves the place empty.
    const changes = place ? { locationId: characterLocationId(table, purse) ?? '' } : {}
    // There is one entry for each character, so a new choice replaces the old one. Choosing the
    // group that somebody is in now stores an id that isn't a planned key, and draftGroups then
    // treats them as staying.
    onChange({ ...withPlanned(draft, groupId, changes), chosen: { ...chosen, [purse.id]: groupId } })
  }
  const review = () => {
    // Form can call this without a click on the button, so the problems are checked here as well
    // as in its disabled state.
    if (problems.length === 0) onReview()
  }
  return (
    <Form onSend={review}>
      <p className="small hint">
        Everyone stays in the party: shared balances, the treasure pool, fairness and coin splits are unchanged. Each
        group gets its own place, shops, services and NPCs nearby.
      </p>
      {!isPartySplit(table) && (
        <GroupEditor
          letter="A"
          {...main}
          taken={colours}
          onName={(name) => onChange({ ...draft, main: { ...main, name } })}
          onColour={(colour) => onChange({ ...draft, main: { ...main, colour } })}
        >
          <p className="small hint">
            Stays here: {homeOf(table, mainGroupId)}. Keeps the party's place, marker and any planned journey.
          </p>
        </GroupEditor>
      )}
      {groups.map(({ letter, from, planned: group }) => {
        // Groups that exist already have no planned part and get no editor here. The main group of
        // a party that isn't split yet has its own editor above.
        if (!group) return null
        const change = (changes: Partial<PlannedGroup>) => onChange(withPlanned(draft, group.key, changes))
        // Choices that point to the removed group are left in chosen. They do no harm, because
        // draftGroups counts somebody as leaving only if the key belongs to a planned group; these
        // characters appear in their present group again.
        const remove = () => onChange({ ...draft, planned: planned.filter(({ key }) => key !== group.key) })
        return (
          <GroupEditor
            key={group.key}
            letter={letter}
            colour={group.colour}
            name={group.name}
            taken={colours}
            onName={(name) => change({ name })}
            onColour={(colour) => change({ colour })}
            onRemove={planned.length > 1 ? remove : undefined}
          >
            <SelectField
              label={`Where group ${letter} is`}
              hint="A different place moves the group at once: no time passes and nothing is charged, like Move party here. To travel with time and costs, keep them here and plan a journey for the group."
              none={`Stays here: ${homeOf(table, from)}`}
              options={locationChoices(readMarket(table.journal.market))}
              value={group.locationId}
              onChange={(locationId) => change({ locationId })}
            />
          </GroupEditor>
        )
      })}
      {mayAddGroup(groups) && (
        <TextButton onClick={() => onChange({ ...draft, planned: [...planned, plannedGroup(colours)] })}>
          + Add another group (up to 6)
        </TextButton>
      )}
      <h3 className="caps mt-4">Who goes where</h3>
      <ul>
        {groupableCharacters(table).map((purse) => {
          // Empty for somebody who is alone. That matches no group's id, so they are offered only
          // the planned groups, while others can also choose to stay where they are.
          const own = currentGroup(table, purse)
          return (
            <GroupRow
              key={purse.id}
              purse={purse}
              tag={aloneText(table, purse) ?? companionTag(table, purse, 'Companion NPC')}
              // Nobody joins one of the others with the split: that is “Edit groups”.
              groups={groups.filter(({ id, planned: group }) => group || id === own)}
              groupId={groups.find(({ members }) => members.includes(purse))?.id ?? ''}
              onChange={(id) => choose(purse, id)}
            />
          )
        })}
        <AwayCharacters table={table} people={awayCharacters(table)}>
          {(purse, reason) =>
            reason && (
              <span className="small">
                {reason}. Not in the split.
                {downtimeReturnLabel(table, purse) && " Returns to the party's place when downtime ends."}
              </span>
            )
          }
        </AwayCharacters>
      </ul>
      <p className="small hint mt-3">
        Players can't split the party themselves. Once it's split, a group's own players can ask to move their group;
        you approve it in Review Inbox.
      </p>
      <DialogFoot>
        {notice}
        {/* Beside the button that waits for them: the form is longer than a phone. */}
        <div role="status" className="small hint basis-full empty:-mb-2">
          {problems.length > 0 && (
            <ul>
              {problems.map((problem) => (
                <li key={problem} className="mr-2 inline-block">
                  {problem}
                </li>
              ))}
            </ul>
          )}
        </div>
        <Button variant="ghost" onClick={onClose}>
          Cancel
        </Button>
        <Button type="submit" disabled={problems.length > 0}>
          Review split…
        </Button>
      </DialogFoot>
    </Form>
  )
}
