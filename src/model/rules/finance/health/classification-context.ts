import type { CampaignTable } from '../../../records/campaign-table.ts'
import type { FinanceRule } from '../../../records/finance/finance-rule.ts'
import { parseFinance } from '../../../records/finance/finance-state.ts'
import { readQuests } from '../../../records/quests/quest.ts'

/** The agreements by which payments were made: lines name them long after they ended. */
export interface Agreements {
  rules: readonly Pick<FinanceRule, 'id' | 'name' | 'kind'>[]
  loanIds: readonly string[]
}

export function agreementsOf(finance: CampaignTable['journal']['finance']): Agreements {
  const { rules, loans } = parseFinance(finance)
  return { rules: rules.map(({ id, name, kind }) => ({ id, name, kind })), loanIds: loans.map(({ id }) => id) }
}

/** What else it takes to tell what a line was for. */
export interface ClassificationContext {
  ruleKinds: ReadonlyMap<string, FinanceRule['kind']>
  ruleNames: ReadonlyMap<string, FinanceRule['kind']>
  loanIds: ReadonlySet<string>
  /** The lines and awards that the DM linked to a quest as its reward. */
  questLines: ReadonlySet<string>
  questReceipts: ReadonlySet<string>
}

/** `agreements`: the present ones first, for they win, then those of ended sessions. */
export function classificationContext(
  agreements: readonly Agreements[],
  quests: CampaignTable['journal']['quests'],
): ClassificationContext {
  // Of several with the same key, a map keeps the last.
  const rules = agreements.flatMap((agreed) => agreed.rules).toReversed()
  const links = readQuests(quests).quests.flatMap(({ rewardLinks }) => rewardLinks)
  const linked = (wanted: string) => new Set(links.filter(({ kind }) => kind === wanted).map(({ id }) => id))
  return {
    ruleKinds: new Map(rules.map(({ id, kind }) => [id, kind])),
    ruleNames: new Map(rules.map(({ name, kind }) => [name, kind])),
    loanIds: new Set(agreements.flatMap((agreed) => agreed.loanIds)),
    questLines: linked('ledger'),
    questReceipts: linked('encounter-award'),
  }
}

/** Which of the known texts comes last in another one, after a separator. */
export function endingIn(
  text: string,
  separator: string,
  known: Pick<ReadonlySet<string>, 'has' | 'size'>,
): string | undefined {
  if (known.size === 0) return undefined
  for (let place = text.indexOf(separator); place >= 0; place = text.indexOf(separator, place + 1)) {
    const ending = text.slice(place + separator.length)
    if (known.has(ending)) return ending
  }
  return undefined
}
