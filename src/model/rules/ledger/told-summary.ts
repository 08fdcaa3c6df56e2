/*
 * Turns the stored text of ledger and history lines into sentences for people, while the stored
 * text stays as it is. A money line goes through toldLine, which adds the giver's or spender's
 * side and otherwise relies on toldSummary. That one tries voided lines first, then planned
 * voyages, then the two tables of known texts, and falls back to the text itself.
 */
import { formatCopper } from '../../base/money/money-text.ts'
import { aroundNames, roundFigures } from '../../base/text.ts'
import type { LedgerLine } from '../../records/ledger/ledger-line.ts'

/** What a line of money tells people: of a gift, both sides, and of a fund, who spent it. */
export function toldLine({ summary, gift, by }: Pick<LedgerLine, 'summary' | 'gift' | 'by'>): string {
  // A gift takes precedence over the spender: its two texts are joined with a colon, and neither
  // goes through toldSummary.
  if (gift) return aroundNames(`${summary}: ${gift}`)
  return by ? `${toldSummary(summary)} · ${aroundNames(by)}` : toldSummary(summary)
}

/** What a line of the campaign's history tells people. It is kept as it was written, with words for programs in it. */
export function toldSummary(summary: string): string {
  // Only the mark at the very end is cut off: “Voided Rope (void:a1)” becomes “Voided Rope”. It
  // returns at once, so a voided line is never looked up in the tables below.
  if (summary.startsWith('Voided ')) return summary.replace(/ \(void:[^()]+\)$/, '')
  // Without a match both names are empty, no table has such a key, and the lookup below goes on to
  // the next source.
  const [, area = '', deed = ''] = namedDeed.exec(summary) ?? []
  const voyage = plannedVoyage.exec(summary)
  if (voyage) return `Voyage ${voyage[1] === 'active' ? 'approved' : 'proposed'}: ${roundFigures(voyage[2] ?? '')}.`
  // A deed that its area doesn't list isn't lost: the summary is then shown nearly as written,
  // with only an unpaid sum put in other coins.
  return deeds[area]?.[deed] ?? inWords[summary] ?? aroundNames(summary.replace(unpaid, inAllCoins))
}

/** What a ship still owes is written in copper alone. */
const unpaid = /(?<=; )\d+ cp(?= unpaid$)/
/**
 * It gets the matched “250 cp” alone, as the pattern only looks at the “; ” before and the “
 * unpaid” after. Parsing stops at the space and gives 250.
 */
const inAllCoins = (copper: string) => formatCopper(Number.parseInt(copper, 10))

/**
 * The last words are matched outside the group, so they don't show up twice: of “Voyage active;
 * north proposed.” only “north” is kept, and told as approved.
 */
const plannedVoyage = /^Voyage (active|proposed); (.+) proposed\.$/

/** A command's name, after what it is about. */
const namedDeed =
  /^(Property operation recorded|Blacksmith service|Hourly downtime|Campaign economy): ([a-z -]+?)(?:\.(?: Training tracks .*)?)?$/

/**
 * Looked up by area first, since the same deed can mean different things: “order” is a standing
 * order for a property but a commission for a smith. The keys must match the command's name
 * exactly, hyphens and spaces included. “Hourly downtime: downtime training.” gives “downtime
 * training”, because the full stop and a tail about training tracks are left out of the match.
 */
const deeds: Readonly<Record<string, Readonly<Record<string, string>>>> = {
  'Property operation recorded': {
    arrears: 'What a property owed was paid.',
    delivery: 'Supplies were ordered for a property.',
    handover: 'A property was handed over.',
    import: 'Properties were imported.',
    job: 'Work at a property was planned or decided on.',
    'job resolution': 'The DM corrected work at a property.',
    letter: 'A letter was sent to a property’s manager.',
    'letter cancel': 'A letter to a property’s manager was cancelled.',
    material: 'The DM said what material an item is.',
    order: 'A manager’s standing order changed.',
    postal: 'Postage or post offices changed.',
    rent: 'A tenancy changed.',
    'ship setup': 'A bought ship was set up.',
    shipment: 'Held-up supplies were sent again or fetched.',
    site: 'The settings of a property changed.',
    staff: 'The staff of a property changed.',
    supplier: 'A supplier’s terms changed.',
    template: 'A template for properties changed.',
  },
  'Blacksmith service': {
    profile: 'What a smith offers changed.',
    order: 'A smith got something to make.',
    claim: 'What a smith made was collected.',
    control: 'A smith’s order was paused, continued or cancelled.',
  },
  'Hourly downtime': {
    'downtime settings': 'The hours for training changed.',
    'downtime training': 'Training was entered.',
    'downtime training review': 'The DM decided about training.',
    'downtime training cancel': 'Training was cancelled.',
  },
  'Campaign economy': {
    'trade-bind': 'Goods were linked to a commodity.',
    'trade-stock-link': 'A shop’s goods were linked to an exchange.',
    'trade-season-plan': 'The next trade season was prepared.',
    'trade-season-cancel': 'The prepared trade season was cancelled.',
  },
}

/**
 * Here the whole summary is the key, down to its full stop: the last two keys end with one, the
 * others don't. A text that differs in a single character falls through to the plain summary.
 */
const inWords: Readonly<Record<string, string>> = {
  'Online tabletop session controls updated': 'What players see of the maps changed',
  'Map tabletop configuration updated': 'The settings of a map changed',
  'Map exploration updated': 'The fog of a map changed',
  'Map area template updated': 'An area on a map changed',
  'Combat map tokens updated': 'Tokens on a map changed',
  'Combat map tokens moved': 'Tokens on a map moved',
  'Map tokens updated': 'Tokens on a map changed',
  'Party travel position updated': 'The party moved on a map',
  'NPC configuration updated.': 'The settings of an NPC changed.',
  'Vendor availability rules updated.': 'The rules of a black-market vendor changed.',
}
