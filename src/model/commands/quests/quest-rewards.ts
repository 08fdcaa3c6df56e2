/*
 * Links receipts to a quest, records its giver and renown rewards, and pays those rewards out on
 * completion. Rewards are checked strictly when they are saved, but by the time they are paid a
 * faction or character may be gone, so `applyRenownRewards` skips what no longer works instead of
 * refusing. `renownAppliedAt` ties the two together: once it is set, nothing is paid again and the
 * rewards can't be edited.
 */
import { sameCanonical } from '../../base/canonical-json.ts'
import { findById } from '../../base/index-of-id.ts'
import { must } from '../../base/refusal.ts'
import { z } from '../../base/schema.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import { factionId } from '../../records/factions/faction.ts'
import { allDistinct } from '../../records/fields.ts'
import {
  mostRenownRewards,
  mostRewardLinks,
  type Quest,
  type QuestRenownReward,
  questRenownRewardSchema,
  rewardLinkFields,
} from '../../records/quests/quest.ts'
import { renownCharacters } from '../../rules/factions/party-standing.ts'
import { isPlayerCharacter } from '../../rules/party/character-placement.ts'
import { questReason, unknownQuestReason } from '../../rules/quests/quest-knowers.ts'
import { findQuestReceipt } from '../../rules/quests/quest-receipt.ts'
import { receiptLinkLabel } from '../../rules/quests/receipt-link-label.ts'
import type { CommandContext } from '../command-context.ts'
import { defineCommand, nothingChanged } from '../define-command.ts'
import { changeRenown } from '../factions/standing.ts'
import { finishQuest, openQuest, questChange, questFields } from './draft-quest.ts'

/** Shows with a quest what was paid for it elsewhere. It never pays. */
export const questLinkReward = defineCommand({
  kind: 'quest-link-reward',
  anyTurn: true,
  schema: z.strictObject({
    ...questFields,
    link: z.strictObject(rewardLinkFields),
    remove: z.boolean().optional(),
  }),
  ...questChange(() => null),
  run(context, { link, remove = false, ...key }) {
    const { stored, quest } = openQuest(context, key)
    // A link is known by its kind and id together. The position found in `stored` also fits
    // `quest`, whose links are still untouched when it is used.
    const known = stored.rewardLinks.findIndex(({ kind, id }) => kind === link.kind && id === link.id)
    // The comparison with zero comes first. Adding a link found at 2 gives true !== false and
    // stops, as does removing one that isn't there: -1 gives false !== true.
    if (known >= 0 !== remove) return nothingChanged
    if (remove) {
      quest.rewardLinks.splice(known, 1)
      return finishQuest(context, quest, `Quest reward link removed: ${stored.title}`, false)
    }
    // The limit is checked after the removal branch, so a full quest can still lose a link.
    must(stored.rewardLinks.length < mostRewardLinks, 'A quest can link 20 receipts.')
    const lines = findQuestReceipt(context.before, link)
    must(lines.length > 0, 'That receipt is not in this campaign.')
    const label = receiptLinkLabel(link.kind, lines)
    // The label is stored with the link, as it reads at this moment.
    quest.rewardLinks.push({ ...link, label, at: context.now })
    return finishQuest(context, quest, `Quest reward linked: ${stored.title} · ${label}`, false)
  },
})

/** For whom a quest is done, and what its completion changes in renown. */
export const questRenown = defineCommand({
  kind: 'quest-renown',
  anyTurn: true,
  schema: z.strictObject({
    ...questFields,
    giverFactionId: factionId.nullable(),
    rewards: z.array(questRenownRewardSchema).max(mostRenownRewards),
  }),
  ...questChange(({ giverFactionId, renownRewards, status }) => [giverFactionId, renownRewards, status]),
  run(context, { giverFactionId, rewards, ...key }) {
    const { stored, quest } = openQuest(context, key)
    // Rewards and giver are told apart because the giver may still change after completion, while
    // the rewards may not.
    const isNew = !sameCanonical(rewards, stored.renownRewards ?? [])
    if (!isNew && giverFactionId === (stored.giverFactionId ?? null)) return nothingChanged
    must(
      !isNew || stored.renownAppliedAt === undefined,
      "This quest's renown rewards were applied when it was completed. Change renown on Factions instead.",
    )
    // This catches a quest completed without rewards, which has no `renownAppliedAt`.
    must(!isNew || stored.status !== 'completed', 'This quest is completed. Change renown on Factions instead.')
    // Unchanged rewards aren't checked again. Otherwise a faction deleted since would keep the DM
    // from changing the giver.
    validateQuestRenown(context.before, giverFactionId, isNew ? rewards : [])
    if (giverFactionId === null) delete quest.giverFactionId
    else quest.giverFactionId = giverFactionId
    if (isNew && rewards.length > 0) quest.renownRewards = rewards
    else if (isNew) delete quest.renownRewards
    return finishQuest(context, quest, `Quest renown rewards saved: ${stored.title}`, false)
  },
})

function validateQuestRenown(
  table: CampaignTable,
  giverId: string | null,
  rewards: readonly QuestRenownReward[],
): void {
  must(giverId === null || factionInPlay(table, giverId), 'Choose an existing faction as the quest giver.')
  for (const { factionId: id, target } of rewards) {
    must(factionInPlay(table, id), 'Choose existing factions for the renown rewards.')
    if (target.kind === 'party') continue
    must(allDistinct(target.purseIds), 'Each character can be listed once.')
    // Each matching purse is found once, so a shorter result means that some id is unknown or no
    // player character: two ids with one match give 1 against 2 and are refused.
    must(
      rewardedCharacters(table, target).length === target.purseIds.length,
      'Choose player characters for renown rewards.',
    )
  }
}

/**
 * A deleted faction can still be on the list with its flag set; here it counts as absent.
 */
function factionInPlay({ journal }: CampaignTable, id: string) {
  const faction = findById(journal.factions ?? [], id)
  return faction?.deleted ? undefined : faction
}

function rewardedCharacters(table: CampaignTable, target: QuestRenownReward['target']): Purse[] {
  // A party reward names nobody. Its characters are looked up anew at each call, so whoever
  // belongs at the time of payment receives it.
  if (target.kind === 'party') return renownCharacters(table)
  return table.purses.filter((purse) => target.purseIds.includes(purse.id) && isPlayerCharacter(table, purse))
}

/** Pays a completed quest's renown, unless that was done before. */
export function applyRenownRewards(context: CommandContext, quest: Quest, stored: Quest): void {
  const { renownRewards = [], renownAppliedAt, title } = stored
  // Without rewards nothing is marked as applied. Such a quest can be reopened, given rewards and
  // pay them when it is next completed.
  if (renownRewards.length === 0 || renownAppliedAt !== undefined) return
  const { before } = context
  const tellDm = (summary: string) => context.writeEvent({ dmOnly: true, summary: `${summary}: ${title}` })
  const skipped: number[] = []
  // `place` is the reward's position in the list. If the second of three can't be paid,
  // `renownSkipped` becomes [1] and the other two are still paid.
  for (const [place, { factionId: id, delta, target }] of renownRewards.entries()) {
    const faction = factionInPlay(before, id)
    const characters = rewardedCharacters(before, target)
    if (!faction || characters.length === 0) {
      skipped.push(place)
      tellDm(`Quest renown reward skipped (${faction ? 'it reaches nobody now' : 'its faction was deleted'})`)
      continue
    }
    const characterIds = characters.map((purse) => purse.id)
    const reason = questReason(before, stored, characterIds)
    if (reason === unknownQuestReason)
      tellDm('Quest renown reward applied as "Quest reward" (not every rewarded character knows the quest)')
    // The change isn't divided: a `delta` of 2 for three characters gives each of them 2.
    changeRenown(context, {
      factionId: id,
      characters: characterIds.map((characterId) => ({ characterId, delta })),
      reason,
    })
  }
  // This is set even if every reward was skipped, so completing the quest again doesn't retry
  // them.
  quest.renownAppliedAt = context.now
  if (skipped.length > 0) quest.renownSkipped = skipped
}
