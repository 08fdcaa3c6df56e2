/*
 * Decides for a single ledger line whether it is loot and what it is worth, and words the receipt.
 * Records on the line go first; the summary decides only where they are lacking, so the wording of
 * summaries is data that the patterns here depend on. Lines that yield no receipt get their
 * explanation from notCountedReason, which doesn't check again whether they are loot.
 */
import type { LedgerLine } from '../../../records/ledger/ledger-line.ts'
import type { SplitSource } from '../../../records/treasure/fairness-extension.ts'
import { lootClaimLabels } from '../pool-lots.ts'

type LootReceiptKind = 'encounter-coins' | 'encounter-item' | 'pool' | 'encounter-split' | 'fund-split'

/** One line of the ledger that counts as loot. A reversal counts negative. */
export interface LootReceipt {
  /**
   * For a reversal, the id of the reversing line, not of the one it cancels.
   */
  lineId: string
  purseId: string
  at: number
  kind: LootReceiptKind
  /** In copper: what came as coins, and the recorded value of what came as items. */
  coins: number
  /**
   * An amount in copper, not a number of items.
   */
  items: number
  /** How many items came without a recorded value; they count 0. */
  unvalued: number
  label: string
  detail: string
  /** The award, resolution or split that it came by. */
  receiptId?: string
}

/**
 * The three fields left out are copied from the line by tallyLoot.
 */
type Classified = Omit<LootReceipt, 'lineId' | 'purseId' | 'at'>

const encounterPrefix = 'Encounter loot: '
/**
 * Takes a closing note such as " (rotate rule)" off a summary.
 */
const ruleNote = / \([^()]*rule\)$/
/**
 * Captures the count: "Encounter loot: 0 × Gem (Goblins)" gives 0. The `s` flag lets a name
 * contain line breaks.
 */
const olderItem = /^Encounter loot: (\d+) × .+ \(.*\)$/s

/** What counts as loot, and what it counts; nothing for any other line. `sourceOf` tells who paid a split. */
export function classifyLootLine(
  line: LedgerLine,
  sourceOf: (line: LedgerLine) => SplitSource | undefined,
): Classified | undefined {
  const { transactionType, award, loot, split } = line
  // Must come first: a void that also carried an award or a split would otherwise count as a gain.
  // Its negative receipt is made in gatherReceipts, from the receipt it cancels.
  if (transactionType === 'void') return undefined
  // From here on the first record found settles the matter, even if it yields nothing; the summary
  // is then not tried.
  if (award) return awardReceipt(line, award)
  if (loot) return loot.role === 'award' ? poolReceipt(line, loot) : undefined
  if (split) return splitReceipt(line, split, sourceOf)
  // Any other type, such as a transfer, stays uncounted even if its summary begins like an
  // encounter award.
  const mayBeOlder = transactionType === undefined || transactionType === 'adjustment'
  return mayBeOlder && line.summary.startsWith(encounterPrefix) ? olderAward(line) : undefined
}

function awardReceipt({ copper, summary }: LedgerLine, award: NonNullable<LedgerLine['award']>) {
  const { receiptId, role, quantity = 1, unitCopper } = award
  const label = encounterLabel(summary)
  // Coins count by the copper that the line moved, items by the value in their award, whatever the
  // line's copper is.
  if (role === 'coins') return copper > 0 ? { ...coinsReceipt(copper, label), receiptId } : undefined
  return {
    kind: 'encounter-item',
    coins: 0,
    items: quantity * (unitCopper ?? 0),
    unvalued: unitCopper === undefined ? quantity : 0,
    label,
    detail: unitCopper === undefined ? 'No value was recorded' : 'Item at its value when awarded',
    receiptId,
  } satisfies Classified
}

function encounterLabel(summary: string): string {
  return `Encounter award · ${withoutStart(summary, encounterPrefix)}`
}

function coinsReceipt(copper: number, label: string): Classified {
  return { kind: 'encounter-coins', coins: copper, items: 0, unvalued: 0, label, detail: 'All coins to one purse' }
}

function poolReceipt({ summary }: LedgerLine, loot: NonNullable<LedgerLine['loot']>): Classified {
  // Drops only the last brackets: "Potion (red) × 3 (Greed)" becomes "Potion (red) × 3".
  const what = withoutStart(summary, 'Treasure pool: ').replace(/ \([^()]*\)$/, '')
  return {
    kind: 'pool',
    coins: 0,
    items: loot.quantity * loot.unitCopper,
    unvalued: 0,
    label: `Treasure pool · ${what}`,
    detail: `${loot.choice ? lootClaimLabels[loot.choice] : 'Awarded'} · value when claimed`,
    receiptId: loot.id,
  }
}

function splitReceipt(
  line: LedgerLine,
  { id: receiptId, role }: NonNullable<LedgerLine['split']>,
  sourceOf: (line: LedgerLine) => SplitSource | undefined,
): Classified | undefined {
  const { copper, summary, transactionType } = line
  // The source line is the payer's side of the split, so it is never a receipt.
  if (role === 'source' || copper <= 0) return undefined
  const received = { coins: copper, items: 0, unvalued: 0, receiptId }
  // An adjustment is a share of encounter loot and counts without asking who paid.
  if (transactionType === 'adjustment') {
    const encounter = summary.replace(/^Encounter loot (?:share|leftover): /, '').replace(ruleNote, '')
    const detail = role === 'remainder' ? 'Leftover copper from an even split' : 'Split evenly'
    return { kind: 'encounter-split', ...received, label: `Encounter award · ${encounter}`, detail }
  }
  // Other splits count only when a party fund paid. Coins that a character shares out were loot
  // when first received and would count twice.
  if (sourceOf(line) !== 'fund') return undefined
  const label = `Coin split from ${splitSourceName(summary) ?? 'a party fund'}`
  return { kind: 'fund-split', ...received, label, detail: role === 'remainder' ? 'Leftover copper' : 'Even share' }
}

/** Who paid a split, as its line tells it. */
export function splitSourceName(summary: string): string | undefined {
  // "Split leftover from Hoard (rotate rule)" gives "Hoard"; a summary of another form gives
  // undefined.
  return /^Split (?:share|leftover) from (.+)$/s.exec(summary)?.[1]?.replace(ruleNote, '')
}

/** Awards from before they had records of their own are told by their words. */
function olderAward({ copper, summary }: LedgerLine): Classified | undefined {
  const label = encounterLabel(summary)
  if (copper > 0) return coinsReceipt(copper, label)
  // A negative amount is neither coins nor an item, so it yields no receipt.
  const count = copper === 0 ? olderItem.exec(summary)?.[1] : undefined
  if (count === undefined) return undefined
  const detail = 'Older award: no value was recorded (counts as 0 cp)'
  // A count of 0 becomes 1, so that "0 × Gem" still shows up as one item without a value.
  return { kind: 'encounter-item', coins: 0, items: 0, unvalued: Number(count) || 1, label, detail }
}

function withoutStart(text: string, start: string): string {
  return text.startsWith(start) ? text.slice(start.length) : text
}

/** Why a line of a character isn't loot. */
export function notCountedReason(line: LedgerLine): string {
  // The first match wins, so the order matters: "Wages for the cook" is a transfer too, but gets
  // the reason for wages because that is checked earlier.
  const { transactionType, summary } = line
  if (transactionType === 'purchase' || line.purchase || line.listingPurchase) return 'Purchases are not counted'
  if (transactionType === 'sale') return 'Sales are not counted'
  if (line.trade) return 'Trades are not counted'
  if (transactionType === 'loan') return 'Loans are not counted'
  if (transactionType === 'payment') return 'Payments are not counted'
  // Holds because a split paid by a fund has a receipt and doesn't get here.
  if (line.split) return "A split of a character's own coins is not counted (it was counted when first received)"
  if (/wage|downtime/i.test(summary)) return 'Wages and downtime are not counted'
  if (transactionType === 'transfer' && summary.startsWith('Returned to the party: '))
    return 'Returned to the party; it was counted when first received'
  if (transactionType === 'transfer' || /^(?:Gave|Transfer) /.test(summary))
    return 'Give between characters is not loot'
  // Reversals of loot have receipts of their own; what is left cancels a line without one.
  if (transactionType === 'void') return 'Reversal of a line that does not count'
  return 'Not loot (DM adjustment or other record)'
}
