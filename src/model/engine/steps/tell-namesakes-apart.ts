import { createDraft, finishDraft } from '../../base/draft.ts'
import { findById } from '../../base/index-of-id.ts'
import { listChange } from '../../base/list-change.ts'
import { freeName } from '../../base/tell-apart.ts'
import type { CommandRun } from '../../commands/command-run.ts'
import type { CampaignTable, TableDraft } from '../../records/campaign-table.ts'
import { isCharacterVisible, isPlayerCharacter } from '../../rules/party/character-placement.ts'

/** What chats call the DM, whom nobody else may pass for; and a name of signs that can't be seen is as good as none. */
const keptNames = [{ name: 'Dungeon master' }, { name: '' }]

/**
 * A player's character that is given a taken name gets a number behind it. Of two called "Shadow", nobody could tell whom
 * to give something, nor which one was theirs when they join again. Only names that players see are taken: the number
 * would tell them of any other.
 */
export function tellNamesakesApart(after: CampaignTable, { before }: CommandRun): CampaignTable {
  if (after.purses === before.purses) return after
  const isNewName = ({ id, name }: { id: string; name: string }) => findById(before.purses, id)?.name !== name
  const named = listChange(before.purses, after.purses).added.filter(
    (purse) => isNewName(purse) && isPlayerCharacter(after, purse) && isCharacterVisible(after, purse),
  )
  if (named.length === 0) return after
  const others = [
    ...keptNames,
    ...after.purses.filter(
      (purse) => purse.kind === 'character' && !named.includes(purse) && isCharacterVisible(after, purse),
    ),
  ]
  const draft = createDraft(after) as TableDraft
  for (const { id, name } of named) {
    const purse = draft.purses.find((candidate) => candidate.id === id)
    if (!purse) continue
    purse.name = freeName(name, others)
    others.push({ name: purse.name })
  }
  return finishDraft(draft) as CampaignTable
}
