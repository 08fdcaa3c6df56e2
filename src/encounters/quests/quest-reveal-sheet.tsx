/*
 * Lets a DM choose who knows of a quest and sends the choice as a single `quest-reveal` command.
 * The radio row, the ticks and the message box are local state, and each render derives from them
 * the audience to be stored. The same derived characters feed the preview, the button label and
 * the command, so what is shown and what is sent can't drift apart.
 */
import { useState } from 'react'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useQuestCommand } from '#shell/use-quest-command.ts'
import { findById } from '#model/base/index-of-id.ts'
import { countOf, cutText, joinNames } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import type { Quest, QuestAudience } from '#model/records/quests/quest.ts'
import { readWorld } from '#model/records/world/world-state.ts'
import { isCharacterVisible, isPlayerCharacter } from '#model/rules/party/character-placement.ts'
import { groupBadge } from '#model/rules/party/group-badge.ts'
import { groupMembers } from '#model/rules/party/group-members.ts'
import { isPartySplit, partyGroupIds } from '#model/rules/party/party-groups.ts'
import { isNpcVisible } from '#model/rules/npcs/npc-presence.ts'
import { isQuestShared } from '#model/rules/quests/quest-lists.ts'
import { Button } from '#ui/controls/button.tsx'
import { CheckboxRow } from '#ui/controls/checkbox-row.tsx'
import { TickRows } from '#ui/controls/tick-rows.tsx'
import { RadioRow } from '#ui/controls/radio-row.tsx'
import { DialogFoot, ThemedDialog } from '#ui/dialogs/themed-dialog.tsx'

interface QuestRevealSheetProps {
  table: CampaignTable
  quest: Quest
  close: () => void
}

/** Who learns of a quest. Where they go later changes nothing: the quest keeps their names. */
export function QuestRevealSheet({ table, quest, close }: QuestRevealSheetProps) {
  const shared = isQuestShared(quest)
  const { audience, revision, title } = quest
  // A quest for the whole party, or for nobody, names no one, so its ticks start empty.
  const knowers = audience.kind === 'characters' ? audience.purseIds : []
  // Somebody who is out of sight just now doesn't forget what they know.
  const offered = table.purses.filter(
    (purse) => isPlayerCharacter(table, purse) && (isCharacterVisible(table, purse) || knowers.includes(purse.id)),
  )
  // A quest that isn't shared opens on `party` rather than on what it has stored, since `none`
  // would leave the confirm button disabled. A shared one opens on its present audience.
  const [kind, setKind] = useState<QuestAudience['kind']>(shared ? audience.kind : 'party')
  const [ticked, setTicked] = useState(knowers)
  // The message is on at first only for a quest that isn't shared yet. Changing the audience of a
  // shared one sends nothing unless the box is ticked.
  const [message, setMessage] = useState(!shared)
  // Ticks are narrowed to the characters on offer, in the order of the table and not of the
  // clicks. With ana, ben and cleo offered, ticks of `cleo`, `ana` and an unknown `x` give ana and
  // cleo. An id that is no longer offered is thus neither counted nor sent.
  const chosen = offered.filter(({ id }) => ticked.includes(id))
  const purseIds = chosen.map(({ id }) => id)
  // The ticks outlive a switch to another radio row, but they enter the audience only under
  // `characters`.
  const next: QuestAudience = kind === 'characters' ? { kind, purseIds } : { kind }
  // The key covers the audience, the message choice and the revision they were based on. Trying
  // the same choice again gives the same key, and changing any of the three gives another.
  const { commandId } = useCommandId(JSON.stringify([next, message, revision]))
  const { busy, run } = useQuestCommand()
  const isSplit = isPartySplit(table)

  // `as const` keeps the first item of each row a literal kind, which is what lets
  // `setKind(value)` type-check below.
  const choices = [
    [
      'none',
      'Nobody yet',
      shared ? 'Hide it again. What they read stays in their memory, not in the app.' : 'Keep it as a draft.',
    ],
    ['party', 'The whole party', 'Every party character, and anyone who joins later.'],
    ['characters', 'Chosen characters', isSplit ? 'Pick a group to tick its members.' : 'Pick who knows.'],
  ] as const
  const confirmLabel = {
    none: 'Keep as a draft',
    party: 'Reveal to the party',
    characters: `Reveal to ${countOf(chosen.length, 'character')}`,
  }[kind]

  const confirm = async () => {
    // Hiding a quest leaves `message` and `text` out of the command even if the box was ticked,
    // since the box goes out of view under `none` but keeps its state.
    const told = kind !== 'none' && message ? { message, text: cutText(`New quest: ${title}`, 1000) } : {}
    const command = {
      id: commandId,
      kind: 'quest-reveal',
      questId: quest.id,
      revision,
      audience: next,
      ...told,
    } as const
    const text = kind === 'none' ? 'Hidden from players again.' : 'Revealed. They see it in their quest log.'
    // The sheet closes only after a run that succeeded; otherwise it stays open with its choices,
    // ready for another try.
    if (await run(command, text)) close()
  }

  // A group's members are merged into the ticks through a Set, so ana ticked by hand plus a group
  // of ana and ben gives ana and ben once each, and no chip unticks anybody. Confirming is blocked
  // while a command runs, when characters are to be chosen but none is, and when an unshared quest
  // would be hidden again.
  return (
    <ThemedDialog open onOpenChange={close} title="Who knows about it?">
      <p className="small hint">
        Only the people you choose see this quest, its open objectives and shared chronicle entries.
      </p>
      <div role="radiogroup" aria-label="Who knows about it" className="py-2">
        {choices.map(([value, label, hint]) => (
          <RadioRow
            key={value}
            name="quest-audience"
            label={label}
            hint={hint}
            checked={kind === value}
            onChoose={() => setKind(value)}
          />
        ))}
      </div>
      {kind === 'characters' && (
        <>
          {isSplit && (
            <GroupChips
              table={table}
              onPick={(members) => setTicked([...new Set([...ticked, ...members.map(({ id }) => id)])])}
            />
          )}
          <div className="quest-people">
            <TickRows
              rows={offered.map((purse) => ({
                id: purse.id,
                name: purse.name,
                hint: !isCharacterVisible(table, purse) && 'Hidden just now',
              }))}
              ticked={ticked}
              onTick={setTicked}
            />
          </div>
        </>
      )}
      {kind !== 'none' && (
        <>
          <RevealPreview table={table} quest={quest} readers={kind === 'party' ? undefined : chosen} />
          <CheckboxRow
            label={`Also send ${kind === 'party' ? 'each of them' : 'them'} a private message: “New quest: ${title}”`}
            checked={message}
            onChange={setMessage}
          />
        </>
      )}
      <DialogFoot>
        <Button variant="secondary" onClick={close}>
          Cancel
        </Button>
        <Button
          disabled={busy || (kind === 'characters' && chosen.length === 0) || (kind === 'none' && !shared)}
          onClick={() => void confirm()}
        >
          {confirmLabel}
        </Button>
      </DialogFoot>
    </ThemedDialog>
  )
}

/**
 * Hands up the whole group without regard to who is ticked or offered. The sheet merges the ids,
 * and members who aren't on offer fall out when it filters `chosen`.
 */
function GroupChips({ table, onPick }: { table: CampaignTable; onPick: (members: readonly Purse[]) => void }) {
  return (
    <div role="group" aria-label="Groups" className="flex flex-wrap gap-2 py-2">
      {partyGroupIds(table).map((groupId) => {
        const { letter, name } = groupBadge(table, groupId)
        return (
          <button key={groupId} type="button" className="chip" onClick={() => onPick(groupMembers(table, groupId))}>
            {letter} · {name}
          </button>
        )
      })}
    </div>
  )
}

interface RevealPreviewProps {
  table: CampaignTable
  quest: Quest
  /** None: the whole party. */
  readers: readonly Purse[] | undefined
}

/** What they will read, in a few words. */
function RevealPreview({ table, quest, readers }: RevealPreviewProps) {
  const names = readers && joinNames(readers.map(({ name }) => name))
  // Undefined readers and an empty list are different cases: the first is the party, the second
  // means that nobody has been chosen yet. Testing for undefined before testing for an empty
  // string keeps them apart.
  const who = names === undefined ? 'The party will see' : names ? `${names} will see` : 'Choose who will see it'
  // Open means not hidden here, whatever the state, so done and failed objectives count as well.
  // Of 5 objectives with 2 hidden, 3 are open. The chronicle count below uses this list too, which
  // keeps entries about hidden objectives out of it.
  const open = quest.objectives.filter((objective) => !objective.hidden)
  const hidden = quest.objectives.length - open.length
  // When no NPC is found, the line simply says nothing about a giver.
  const giver = findById(readWorld(table.journal.world).npcs, quest.giverNpcId ?? '')
  // Much of it may have been written for the few who knew the quest until now.
  const told = quest.log.filter(
    ({ shared, objectiveId = '' }) => shared && (!objectiveId || findById(open, objectiveId)),
  )
  return (
    <div className="slip my-3" data-tone="paper">
      <p className="small hint">{who}</p>
      {readers && readers.length > 1 && <p className="small">Each of them also reads who else knows it.</p>}
      <p className="subheading">{quest.title}</p>
      <p className="small">
        {countOf(open.length, 'objective')} · reward: {quest.rewardText ?? 'none promised'}
        {giver &&
          ` · given by ${giver.name}${isNpcVisible(giver, table) ? ' (named only to those nearby)' : ' (hidden from players)'}`}
        . Your DM notes
        {hidden > 0 && ` and ${countOf(hidden, 'hidden objective')}`} stay with you.
      </p>
      {told.length > 0 && (
        <p className="small">They also read its chronicle so far: {countOf(told.length, 'entry', 'entries')}.</p>
      )}
    </div>
  )
}
