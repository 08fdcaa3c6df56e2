/*
 * Lets the DM change the groups and who is in them, and saves it all as one batch. Edits are held
 * apart from the campaign and laid over it at each render, so fields left alone keep following the
 * table. Saving compares the result with the table, turns the differences into commands and has
 * each command name the layout that its predecessor leaves. The dialog closes once the save has
 * succeeded.
 */
import { useState } from 'react'
import { randomId } from '#contract/cryptography.ts'
import { loadEngine } from '#ledger/engine.ts'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { mainGroupId } from '#model/records/party/party-group.ts'
import { characterPlacement } from '#model/rules/party/character-placement.ts'
import { partyLayoutFingerprint } from '#model/rules/party/group-members.ts'
import { groupSummaries, type GroupSummary } from '#model/rules/party/group-summaries.ts'
import type { DeviceCommand } from '#storage/ops/run-command.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { GroupEditor, GroupRow } from './group-marks.tsx'
import { companionTag, currentGroup } from './plan-split.ts'
import { useGroupAction } from './use-group-action.ts'

/** What was changed here; everything else follows the campaign, so that saving takes back nothing done elsewhere. */
type GroupChanges = Partial<Pick<GroupSummary, 'name' | 'colour' | 'hidden'>>

/** Names, colours and members of all groups, saved together. */
export function EditGroupsDialog({ table, onClose }: { table: CampaignTable; onClose: () => void }) {
  const { commandBatch } = useLedgerActions()
  const { isBusy, error, run } = useGroupAction()
  const [edited, setEdited] = useState<Readonly<Record<string, GroupChanges>>>({})
  // The chosen group's id by purse id.
  const [chosen, setChosen] = useState<Readonly<Record<string, string>>>({})
  // The key is made of the edits' content, so rendering again without a new edit gives the same
  // key.
  const { commandId: batchId } = useCommandId(JSON.stringify([edited, chosen]))
  const groups = groupSummaries(table, { role: 'dm' })
  const forms = groups.map((group) => ({ ...group, ...edited[group.id] }))
  const colours = forms.map(({ colour }) => colour)
  // Two groups of one colour make the set smaller than the list; that, or a name of spaces,
  // disables saving.
  const isSound = new Set(colours).size === forms.length && forms.every(({ name }) => name.trim())
  const travellers = table.purses.filter(
    (purse) => purse.kind === 'character' && characterPlacement(table, purse).inParty,
  )

  // A choice counts while its group still exists. If the group has gone meanwhile, the character
  // falls back to the group that the table gives.
  const groupOf = (purse: Purse) => {
    const groupId = chosen[purse.id]
    return groups.some(({ id }) => id === groupId) && groupId ? groupId : currentGroup(table, purse)
  }

  const save = () => {
    // `forms` is mapped from `groups`, so the same index means the same group. Names are compared
    // trimmed: "Scouts " against a stored "Scouts" is no edit.
    const edits = forms.flatMap(({ id: groupId, name, colour, hidden }, index) => {
      const group = groups[index]
      const isSame = group?.name === name.trim() && group.colour === colour && group.hidden === hidden
      return isSame ? [] : [{ kind: 'party-group-edit' as const, groupId, name: name.trim(), colour, hidden }]
    })
    // Somebody moved away and back again matches the table and yields no command.
    const moves = travellers.flatMap((purse) => {
      const groupId = groupOf(purse)
      return groupId !== currentGroup(table, purse)
        ? [{ kind: 'party-group-assign' as const, purseId: purse.id, groupId }]
        : []
    })
    const changes = [...edits, ...moves]
    // With nothing to change, no command is sent and the save still counts as committed.
    return run(async () => {
      if (changes.length === 0) return { status: 'committed' }
      return commandBatch(batchId, await chainGroupCommands(table, changes))
    }, 'Groups saved.')
  }

  return (
    <ThemedDialog open title="Edit groups" onOpenChange={(open) => !open && onClose()}>
      {forms.map((form) => {
        // Merges into what was already edited for this group, so a new colour doesn't drop a new
        // name.
        const change = (changes: GroupChanges) =>
          setEdited({ ...edited, [form.id]: { ...edited[form.id], ...changes } })
        return (
          <GroupEditor
            key={form.id}
            letter={form.letter}
            name={form.name}
            colour={form.colour}
            taken={colours}
            onName={(name) => change({ name })}
            onColour={(colour) => change({ colour })}
          >
            {form.id !== mainGroupId && (
              <CheckboxRow
                label="Hide this group's place from other groups' players"
                checked={form.hidden}
                onChange={(hidden) => change({ hidden })}
              />
            )}
          </GroupEditor>
        )
      })}
      <h3 className="caps mt-4">Who is in which group</h3>
      <ul>
        {travellers.map((purse) => (
          <GroupRow
            key={purse.id}
            purse={purse}
            tag={companionTag(table, purse, 'Companion NPC')}
            groups={forms}
            groupId={groupOf(purse)}
            onChange={(groupId) => setChosen({ ...chosen, [purse.id]: groupId })}
          />
        ))}
      </ul>
      <p className="small hint mt-3">
        Moving a character between groups is not leaving the party; that stays in each character's placement.
      </p>
      <DialogFoot>
        <ErrorLine>{error}</ErrorLine>
        <Button variant="ghost" onClick={onClose}>
          Cancel
        </Button>
        <Button disabled={isBusy || !isSound} onClick={() => void save().then((saved) => saved && onClose())}>
          Save groups
        </Button>
      </DialogFoot>
    </ThemedDialog>
  )
}

type GroupChange = Extract<DeviceCommand, { kind: 'party-group-edit' | 'party-group-assign' }>
/**
 * Being conditional, the type takes each kind of change by itself. A plain `Omit` on the union
 * would keep just the fields that both kinds share.
 */
type Unseen<Change> = Change extends GroupChange ? Omit<Change, 'id' | 'before'> : never

/**
 * Several changes to the groups as one batch: each names the groups as the one before it leaves them. What they leave
 * wrong on the way is judged at the batch's end. They go without ids, so that the same batch is the same action.
 */
async function chainGroupCommands(
  table: CampaignTable,
  changes: readonly Unseen<GroupChange>[],
): Promise<GroupChange[]> {
  // Awaited before the loop, so that the changes can be applied one after another without a pause.
  const { applyCommand } = await loadEngine()
  const dm = { id: 'dm', name: 'DM', role: 'dm', purseIds: [] } as const
  // One set is handed to each step, so it spans the whole batch.
  const emptiedGroups = new Set<string>()
  let current = table
  return changes.map((change) => {
    // The first change gets the fingerprint of `table`, the second that of the table after the
    // first, and so on. Reordering the commands afterwards would make these wrong.
    const command = { ...change, before: partyLayoutFingerprint(current) }
    // Applied here just to learn the next layout: the resulting table is dropped at the end, and
    // the random id stays out of the returned command. If a change throws, the promise rejects and
    // no batch is sent.
    current = applyCommand(current, dm, { ...command, id: randomId() }, { emptiedGroups })
    return command
  })
}
