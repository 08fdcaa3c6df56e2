/*
 * Counts what players don't see of quests, journal entries and factions. Archived quests and
 * deleted factions are dropped first, so that no count includes them. The area has no switches, as
 * each of these records is revealed on its own.
 */
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { hiddenFactionIds } from '#model/rules/factions/faction-prices.ts'
import { campaignQuests, isQuestShared } from '#model/rules/quests/quest-lists.ts'
import { isForDm, type VisibilityArea } from './visibility-area.ts'

export function questsArea(table: CampaignTable): VisibilityArea {
  // Either list may be missing from a journal and is then empty.
  const { entries = [], factions = [] } = table.journal
  // Both faction counts start here, so a deleted faction takes its hidden favors out of the
  // numbers too.
  const known = factions.filter((faction) => !faction.deleted)
  const quests = campaignQuests(table).filter((quest) => !quest.archived)
  // A part of 'quests', so the subtraction below can't go under zero: 5 quests with 2 shared leave
  // 3 drafts.
  const shared = quests.filter(isQuestShared)
  // Hidden objectives count in shared quests alone, since an unrevealed quest is already a draft
  // as a whole. Chronicle lines count in both.
  return {
    id: 'quests',
    title: 'Quests & journal',
    switches: [],
    counts: [
      {
        id: 'quest-drafts',
        label: 'Quests not revealed yet',
        count: quests.length - shared.length,
        href: '/features/quests',
        where: 'Quests › Reveal',
      },
      {
        id: 'hidden-objectives',
        label: 'Hidden objectives in revealed quests',
        count: shared.flatMap(({ objectives }) => objectives.filter(({ hidden }) => hidden)).length,
        href: '/features/quests',
        where: 'Quests › objective › Reveal',
      },
      {
        id: 'dm-quest-lines',
        label: 'DM-only quest chronicle lines',
        count: quests.flatMap(({ log }) => log.filter((line) => !line.shared)).length,
        href: '/features/quests',
        where: 'Quests › Chronicle',
      },
      {
        id: 'dm-journal',
        label: 'DM-only journal entries',
        count: entries.filter(isForDm).length,
        href: '/features/journal',
        where: 'Journal › entry › Visibility',
      },
      {
        id: 'hidden-factions',
        label: 'Factions hidden from players (they still change prices)',
        count: hiddenFactionIds(known).length,
        href: '/features/factions',
        where: 'Factions › Reveal to players',
      },
      {
        id: 'hidden-favors',
        label: 'Favors hidden from players',
        count: known.flatMap(({ favorMarket = [] }) => favorMarket.filter(({ hidden }) => hidden)).length,
        href: '/features/factions',
        where: 'Factions › Favor market',
      },
    ],
    rules: [],
  }
}
