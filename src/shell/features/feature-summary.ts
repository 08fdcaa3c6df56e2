/*
 * Turns the campaign table into short texts about single features, as the given viewer may see
 * them. A table of functions by feature id does the counting; one export takes a single feature
 * and falls back to the registry's fixed summary, the other joins the figures of several and
 * leaves out features without a function.
 */
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import type { Actor } from '#model/records/actor.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import type { Quest } from '#model/records/quests/quest.ts'
import { propertiesOf } from '#model/rules/estates/storage-access.ts'
import { visibleJournalEntries } from '#model/rules/journal/journal-entries.ts'
import { campaignQuests, isQuestShared } from '#model/rules/quests/quest-lists.ts'
import { financialRequests } from '#model/rules/review/review-queue.ts'
import { type FeatureEntry, type FeatureId, featureRegistry } from '../links/feature-registry.ts'

type Viewer = Pick<Actor, 'role' | 'purseIds'>

type Figures = (table: CampaignTable, viewer: Viewer) => string

/**
 * Maps each id to itself where its registry entry has a `summary`, else to `never`, which drops
 * out of the union. A feature without a summary thus doesn't compile until it has a function in
 * `figures`.
 */
type Summarized = {
  [Id in FeatureId]: (typeof featureRegistry)[Id] extends { summary: string } ? Id : never
}[FeatureId]

/** What there is in each feature that the registry has no summary of. */
const figures: Record<Exclude<FeatureId, Summarized>, Figures> & { [Id in Summarized]?: Figures } = {
  journal: ({ journal }, viewer) => {
    const count = visibleJournalEntries(journal.entries ?? [], viewer).length
    return countOf(count, 'visible entry', 'visible entries')
  },
  // The DM's drafts aren't in play; players have none.
  quests: (table, { role }) => {
    const isInPlay = (quest: Quest) => role === 'player' || isQuestShared(quest)
    // The status alone isn't enough: an archived quest that still says 'active' isn't counted.
    const active = campaignQuests(table).filter((quest) => quest.status === 'active' && !quest.archived)
    return countOf(active.filter(isInPlay).length, 'active quest')
  },
  downtime: ({ journal }) => {
    const { day, downtime } = parseFinance(journal.finance)
    const isPending = downtime.some(({ status }) => status === 'pending')
    return `Campaign day ${day} · ${isPending ? 'Approval pending' : 'No pending settlement'}`
  },
  bank: (table) => countOf(financialRequests(table).length, 'pending financial request'),
  properties: (table, viewer) => countOf(propertiesOf(table, viewer).length, 'owned property', 'owned properties'),
  // The DM sees the debts of all purses, others only those of their own. Loans of 500 + 20 and 300
  // + 0 make 820; without loans the sum starts and stays at 0.
  finances: ({ journal }, { role, purseIds }) => {
    const debts = parseFinance(journal.finance)
      .loans.filter(({ purseId }) => role === 'dm' || purseIds.includes(purseId))
      .map(({ principal, interest }) => principal + interest)
    return `Outstanding debt ${formatCopper(debts.reduce((sum, debt) => sum + debt, 0))}`
  },
}

/**
 * A function's text wins over the registry's summary, even where it counts nothing. With neither,
 * the result is empty.
 */
export function featureSummary(id: FeatureId, table: CampaignTable, viewer: Viewer): string {
  const { summary = '' }: FeatureEntry = featureRegistry[id]
  return figures[id]?.(table, viewer) ?? summary
}

/** The figures of several features in one line; empty where none of them has any. */
export function featureFigures(ids: readonly FeatureId[], table: CampaignTable, viewer: Viewer): string {
  // The empty array makes `flatMap` skip a feature without a function, so no separator is left
  // over: bank, shops and properties give two figures with one dot between them.
  return ids.flatMap((id) => figures[id]?.(table, viewer) ?? []).join(' · ')
}
