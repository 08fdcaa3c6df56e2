/*
 * Makes random quest commands from the table as it stands; the makers only read it and return a
 * command for others to apply. A quest saved here is titled "Errand " and a number, and by that
 * title the later makers find it again, so the prefix must stay the same in both places. Until
 * such a quest exists, the makers that need one send no quest id, with revision 0 or 1.
 */
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { QuestAudience, QuestBody } from '../../records/quests/quest.ts'
import { campaignQuests } from '../../rules/quests/quest-lists.ts'
import { isPlayerCharacter } from '../../rules/party/character-placement.ts'
import type { Chance } from './chance.ts'
import type { CommandMaker } from './command-maker.ts'
import { ownPlaces } from './place-commands.ts'
import { someCharacters } from './some-characters.ts'

/** The newest quests; none when somebody's screen is older. Those made elsewhere may be secret. */
const someQuest = (table: CampaignTable, chance: Chance) => {
  // Only the last six errands are drawn from, so older ones are left alone as the list grows.
  const own = campaignQuests(table).filter(({ title }) => title.startsWith('Errand '))
  const quest = chance.pick(own.slice(-6))
  // When the draw from twenty gives 0, the revision is one too high: a quest at revision 4 is
  // asked for as 5.
  return { quest, key: { questId: quest?.id, revision: (quest?.revision ?? 0) + Number(chance.below(20) === 0) } }
}

/**
 * Draws among the player characters, but never "shade".
 */
const someTold = (table: CampaignTable, chance: Chance) => {
  const characters = table.purses.filter((purse) => isPlayerCharacter(table, purse) && purse.id !== 'shade')
  return someCharacters(characters, 3, chance)
}

/**
 * One draw in five tells nobody; the rest divide evenly between the whole party and chosen
 * characters.
 */
const someAudience = (table: CampaignTable, chance: Chance): QuestAudience => {
  if (chance.below(5) === 0) return { kind: 'none' }
  return chance.below(2) ? { kind: 'party' } : { kind: 'characters', purseIds: someTold(table, chance) }
}

/**
 * Objectives already known keep their id and text, so that a save changes the quest instead of
 * replacing its steps. A hidden one comes to light one time in four, and a visible one is never
 * hidden again. The new objective goes last, so a quest that has nine already keeps those and
 * drops the new one. Without a place of its own, it has no locationId at all.
 */
const someBody = (table: CampaignTable, known: QuestBody['objectives'], chance: Chance): QuestBody => {
  const locationId = chance.pick(ownPlaces(table))?.id
  const added = { id: `o${chance.below(1_000_000)}`, text: `Step ${chance.below(9)}`, hidden: chance.below(3) === 0 }
  const objectives = known.map(({ id, text, hidden }) => ({ id, text, hidden: hidden && chance.below(4) > 0 }))
  return {
    title: `Errand ${chance.below(99)}`,
    main: chance.below(5) === 0,
    summary: `They pay ${chance.below(9)} gp.`,
    locationIds: locationId ? [locationId] : [],
    markers: [],
    areas: [],
    objectives: [...objectives, { ...added, ...(locationId && { locationId }) }].slice(0, 9),
    dmNotes: 'A trap.',
  }
}

/** The DM writes quests, tells of them, and marks what comes of them. */
export const randomQuestCommands = [
  (table, chance) => {
    const { quest, key } = someQuest(table, chance)
    // A new quest has null for both id and revision, and then starts without old objectives; two
    // times in three an existing errand is changed instead.
    const target = quest && chance.below(3) ? key : { questId: null, revision: null }
    return {
      kind: 'quest-save',
      ...target,
      quest: someBody(table, target.questId ? (quest?.objectives ?? []) : [], chance),
    }
  },
  (table, chance) => {
    const { key } = someQuest(table, chance)
    return { kind: 'quest-reveal', ...key, audience: someAudience(table, chance), message: chance.below(2) === 0 }
  },
  (table, chance) => {
    const { quest, key } = someQuest(table, chance)
    const action = chance.pick(['open', 'done', 'failed', 'reveal', 'hide'])
    return { kind: 'quest-objective', ...key, objectiveId: chance.pick(quest?.objectives ?? [])?.id, action }
  },
  (table, chance) => {
    const { key } = someQuest(table, chance)
    return { kind: 'quest-log', ...key, text: 'They met a stranger.', shared: chance.below(2) === 0, message: true }
  },
  (table, chance) => {
    const { key } = someQuest(table, chance)
    return { kind: 'quest-close', ...key, status: chance.pick(['active', 'completed', 'failed']) }
  },
  (table, chance) => {
    const { quest, key } = someQuest(table, chance)
    // Whoever knows the quest reads what its receipts are about: others' may be secret.
    const known = chance.below(3) ? undefined : chance.pick(quest?.rewardLinks ?? [])
    // A link the quest already has is taken away again; otherwise one of Ana's ledger entries is
    // added, with an undefined id while she has none.
    const link = {
      kind: 'ledger' as const,
      id: known?.id ?? chance.pick(table.ledger.filter(({ purseId }) => purseId === 'ana'))?.id,
    }
    return { kind: 'quest-link-reward', ...key, link, remove: known !== undefined }
  },
  (table, chance) => {
    const { key } = someQuest(table, chance)
    const factionId = chance.pick(table.journal.factions ?? [])?.id ?? null
    const target = chance.below(2)
      ? { kind: 'party' as const }
      : { kind: 'characters' as const, purseIds: someTold(table, chance) }
    // Without a faction nobody gains renown; with one, three in four commands give between 10 and
    // 99.
    const rewards = factionId && chance.below(4) ? [{ factionId, delta: 10 + chance.below(90), target }] : []
    return { kind: 'quest-renown', ...key, giverFactionId: factionId, rewards }
  },
  (table, chance) => {
    const { key } = someQuest(table, chance)
    return { kind: 'quest-archive', ...key, archived: chance.below(3) === 0 }
  },
  (table, chance) => ({ kind: 'quest-delete', ...someQuest(table, chance).key }),
] as const satisfies readonly CommandMaker[]
