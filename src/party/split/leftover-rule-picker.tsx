/*
 * Shows one radio row for each way to place the leftover, and under the chosen row a second select
 * if that rule leaves the receiving purse open. The caller holds the state: the rule and the purse
 * id come in as props, and choices go back through onRule and onPurseId. The hints are worked out
 * again on each render from the table, the ticked recipients and the current plan, so they name
 * the amount and the purse that apply now.
 */
import { formatCopper, formatCount } from '#model/base/money/money-text.ts'
import { capitalized } from '#model/base/text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { RemainderRule } from '#model/records/journal/coin-split.ts'
import { defaultPartyFundId, partyFunds } from '#model/rules/party/party-funds.ts'
import { nextRotationRecipient } from '#model/rules/splits/place-remainder.ts'
import { defaultRemainderRule, type SplitPlan } from '#model/rules/splits/plan-coin-split.ts'
import { Badge } from '#ui/controls/badge.tsx'
import { RadioRow } from '#ui/controls/radio-row.tsx'
import { Select } from '#ui/controls/select.tsx'
import './split.css'

interface LeftoverRulePickerProps {
  table: CampaignTable
  rule: RemainderRule
  onRule: (rule: RemainderRule) => void
  /**
   * May be null: the lead and the hints then speak of the leftover without a figure, and the rules
   * can still be chosen.
   */
  plan: SplitPlan | null
  /** Null: the coins come from no purse. */
  sourceId: string | null
  recipientIds: readonly string[]
  /** Who or which fund was chosen for the leftover; empty while nobody is. */
  purseId: string
  onPurseId: (purseId: string) => void
  encounter?: boolean
  isDm: boolean
  projected: boolean
}

/**
 * The order of the keys is the order of the rows on screen, and the Record type turns a rule
 * without a title into a type error.
 */
const titles: Readonly<Record<RemainderRule, string>> = {
  'party-fund': 'To the party fund',
  source: 'Stays in the source',
  recipient: 'To one recipient',
  rotate: 'Rotate',
}

/** Where the copper goes that can't be shared evenly. */
export function LeftoverRulePicker(props: LeftoverRulePickerProps) {
  const { table, rule, onRule, plan, encounter = false } = props
  const usual = defaultRemainderRule(table)
  return (
    <fieldset>
      <legend className="mr-4 font-semibold sm:float-left">Leftover copper</legend>
      <p>
        <span className="small hint">{leadText(plan)}</span>
      </p>
      <div role="radiogroup" aria-label="Leftover copper rule" className="leftovers clear-both">
        {(Object.keys(titles) as RemainderRule[]).map((option) => (
          <div key={option}>
            <RadioRow
              name={encounter ? 'encounter-split-rule' : 'split-rule'}
              checked={rule === option}
              onChoose={() => onRule(option)}
              disabled={encounter && option === 'source'}
              label={
                <>
                  {titles[option]} {option === usual && <Badge>Campaign default</Badge>}
                </>
              }
              hint={description(option, props)}
            />
            {rule === option && <LeftoverChoice {...props} encounter={encounter} />}
          </div>
        ))}
      </div>
    </fieldset>
  )
}

/**
 * With 100 copper, n of 3 and a remainder of 1, the text says what is left and leads into the
 * options; with 99 copper and a remainder of 0 it says that nothing is left over.
 */
function leadText(plan: SplitPlan | null): string {
  if (!plan) return 'When the amount does not divide evenly, the leftover copper goes:'
  const amount = `${formatCount(plan.copper)} cp`
  return plan.remainder > 0
    ? `${amount} among ${plan.n} leaves ${formatCopper(plan.remainder)}. It goes:`
    : `${amount} divides evenly among ${plan.n}; nothing is left over.`
}

/**
 * The branches for the other three rules return first, so whatever comes after them is about the
 * party fund.
 */
function description(rule: RemainderRule, props: LeftoverRulePickerProps): string {
  const { table, plan, sourceId, recipientIds, projected, encounter } = props
  // A remainder of 0 reads the same as having no plan, so no hint sends a zero amount anywhere.
  const amount = plan && plan.remainder > 0 ? formatCopper(plan.remainder) : 'the leftover'
  const begin = capitalized(amount)
  // A null sourceId matches no purse, and the texts then fall back to "the source".
  const source = table.purses.find((purse) => purse.id === sourceId)
  const sourceName = source?.name ?? 'the source'
  if (rule === 'source')
    return encounter
      ? 'Not available: encounter coins have no source purse.'
      : `${begin} stays ${source?.kind === 'party' ? 'in' : 'with'} ${sourceName}.`
  if (rule === 'recipient') return `Choose who gets ${amount}.`
  if (rule === 'rotate') {
    // If the rotation yields nobody among the purses, both additions drop out and only the general
    // sentence stays.
    const next = table.purses.find((purse) => purse.id === nextRotationRecipient(table, recipientIds))
    const whose = next ? ` Next: ${next.name}.` : ''
    const shared = next && encounter ? ' Shared with fund splits.' : ''
    return `Each split gives its leftover to the next person in line.${whose}${shared}`
  }
  // This has to come before the search for a default fund: coins that already lie in a party fund
  // stay there, even if another fund is the default. LeftoverChoice tests the same condition and
  // offers no select for it.
  if (source?.kind === 'party') return `${source.name} is a party fund, so ${amount} simply stays in it.`
  const fundId = defaultPartyFundId(table, projected)
  if (fundId) return `${begin} goes to ${table.purses.find((purse) => purse.id === fundId)?.name ?? 'the party fund'}.`
  // With neither a party source nor a default fund, an encounter needs a person to take the
  // leftover, while an ordinary split can leave it where it was.
  return encounter
    ? 'This campaign has no party fund. Choose who gets it; until you choose, it goes to the first ticked character.'
    : `This campaign has no party fund, so ${amount} stays with ${sourceName}. The DM can add one under Party → Funds & inventory.`
}

/** The purse that a rule leaves open. */
function LeftoverChoice(props: LeftoverRulePickerProps) {
  const { table, rule, recipientIds, purseId, onPurseId, sourceId, encounter, isDm, projected } = props
  const funds = partyFunds(table)
  // Keeps the order of the table's purses, not the order in which people were ticked.
  const ticked = table.purses.filter((purse) => recipientIds.includes(purse.id))
  // The same purseId and onPurseId serve every variant, so the id may stand for a character or for
  // a fund, depending on the rule.
  const select = (label: string, value: string, purses: typeof ticked, none?: string) => (
    <Select
      aria-label={label}
      className="mb-2 ml-9 w-[calc(100%-2.25rem)]"
      none={none}
      options={purses}
      value={value}
      onChange={onPurseId}
    />
  )
  // Nobody is preselected: an empty purseId is passed on as it is, along with a prompt to choose.
  if (rule === 'recipient') return select('Leftover recipient', purseId, ticked, 'Choose a ticked character')
  if (rule !== 'party-fund' || table.purses.find((purse) => purse.id === sourceId)?.kind === 'party') return null
  // Tested before the DM check below, so players get this choice too. The first ticked character
  // is only displayed as a fallback; the caller's purseId stays empty until somebody picks.
  if (encounter && funds.length === 0) return select('Leftover recipient', purseId || (ticked[0]?.id ?? ''), ticked)
  // A single fund leaves nothing to choose, and players are not asked which fund it is.
  if (!isDm || funds.length < 2) return null
  return select('Party fund for the leftover', purseId || (defaultPartyFundId(table, projected) ?? ''), funds)
}
