/*
 * Carries out a planned split on a draft: it debits the source, credits each share and then the
 * leftover, and writes a ledger line for every purse movement. The amounts come from the plan and
 * aren't worked out again here. All lines carry the id of the command as their split id, and
 * together they must come to zero. The texts for the source's line are put together at the end of
 * the file.
 */
import { addCopperToCoins, type Coins, coinsToCopper } from '../../base/money/coins.ts'
import { formatCopper } from '../../base/money/money-text.ts'
import { subtractCopper } from '../../base/money/pay-coins.ts'
import { must, refuse } from '../../base/refusal.ts'
import { derivedId } from '../../base/derived-id.ts'
import { countOf } from '../../base/text.ts'
import type { TableDraft } from '../../records/campaign-table.ts'
import type { Purse } from '../../records/characters/purse.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'
import { type SplitPlan, unbalanced } from './plan-coin-split.ts'
import { leftoverRuleLabel, leftoverStayedText, splitLeftoverText } from './split-text.ts'

interface SplitPayment {
  commandId: string
  at: number
  /** The draft is a player's copy, which may lack whoever gets the leftover. */
  projected?: boolean
}

/** Pays a planned split: everybody gets their share, or nobody does. Gives the ledger lines it wrote. */
export function payCoinSplit(
  draft: TableDraft,
  plan: SplitPlan,
  { commandId, at, projected }: SplitPayment,
): LedgerLine[] {
  const purseOf = (id: string | null) => draft.purses.find((purse) => purse.id === id)
  // Null matches no purse, so a plan whose coins come from no purse is refused here.
  const source = purseOf(plan.sourceId) ?? refuse('Account no longer exists.')
  // From here on the draft changes step by step. A refusal further down leaves it partly paid, so
  // the caller must then drop the draft for nobody to be paid.
  if (plan.debit > 0) source.coins = debitSplitSource(source, plan.debit)

  const line = (
    purse: Purse,
    copper: number,
    suffix: string,
    summary: string,
    split: Omit<NonNullable<LedgerLine['split']>, 'id'>,
  ) => {
    // The suffix keeps the ids of one command's lines apart, so each line needs its own.
    const written: LedgerLine = {
      id: derivedId(commandId, suffix),
      at,
      purseId: purse.id,
      shopId: null,
      summary,
      copper,
      transactionType: 'transfer',
      split: { id: commandId, ...split },
    }
    draft.ledger.push(written)
    return written
  }
  // The source's summary is written before the leftover's recipient is looked up, so a name must
  // be given even for a purse that isn't there.
  const nameOf = (id: string) => purseOf(id)?.name ?? 'a removed purse'
  const lines = [
    line(source, -plan.debit, '-source', sourceSummary(plan, source.name, nameOf), {
      role: 'source',
      ...(plan.keptShare && { keptShare: plan.share }),
    }),
  ]
  // The source isn't among these shares when it keeps its own. The index is the place among all
  // recipients, so the suffixes may skip a number.
  for (const share of plan.shares) {
    const recipient = purseOf(share.purseId) ?? refuse('A recipient no longer exists. Review the split again.')
    recipient.coins = addCopperToCoins(recipient.coins, share.copper)
    lines.push(
      line(recipient, share.copper, `-share-${share.index}`, `Split share from ${plan.sourceName}`, { role: 'share' }),
    )
  }

  if (plan.remainderMoves) {
    const holder = purseOf(plan.remainderTo)
    // The lines don't balance without the one for the leftover, so this returns before the check
    // on the sum. With 100 cp from an outside purse for three, −100 + 3 × 33 leaves −1.
    if (!holder && projected) return lines
    const recipient = holder ?? refuse("The leftover's recipient no longer exists. Review the split again.")
    recipient.coins = addCopperToCoins(recipient.coins, plan.remainder)
    const summary = `Split leftover from ${plan.sourceName} (${leftoverRuleLabel(plan.rule)} rule)`
    lines.push(line(recipient, plan.remainder, '-remainder', summary, { role: 'remainder' }))
  }
  // The source's line is negative, so whatever was debited must turn up again in shares and
  // leftover.
  must(lines.reduce((sum, { copper }) => sum + copper, 0) === 0, unbalanced)
  return lines
}

/** What is left in a purse that pays for others. */
export function debitSplitSource(purse: Purse, copper: number): Coins {
  return (
    subtractCopper(purse.coins, copper) ??
    refuse(
      `${purse.name} holds only ${formatCopper(coinsToCopper(purse.coins))}. Lower the amount or use the whole balance, then review the split again.`,
    )
  )
}

/** A split with a character of the DM's says nothing more: players read this line. */
function sourceSummary(plan: SplitPlan, sourceName: string, nameOf: (id: string) => string): string {
  if (plan.npc) return 'Coin split'
  // Parts that don't apply are false or empty and are filtered out, so no double spaces remain.
  return [
    `Split: ${countOf(plan.n, 'share')} of ${formatCopper(plan.share)}.`,
    plan.keptShare && `${sourceName} kept its own share.`,
    plan.remainderMoves ? splitLeftoverText(plan, nameOf) : leftoverStayedText(plan),
  ]
    .filter(Boolean)
    .join(' ')
}
