/*
 * Holds the wording for loot, purses, loans and the ledger, and doubles as the tour's default
 * area. It comes first in the list of areas, so an address without a hash, or with one that names
 * no area, opens here. That position also decides what the keys do: Home lands on it, and ArrowUp
 * from it wraps round to the last tab. The panel gets the object itself, while the search works on
 * flattened copies of the cards made at load time, major ones before minor ones.
 */
import type { FeatureArea } from '../feature-area.ts'

/**
 * A card counts as a DM tool only through its dm field; the words “(DM)” in a title have no
 * effect. “Economy health (DM)” has no such field, so a search finds it for players and returns
 * nothing under “DM tools”, and a test holds it to that. The tests also expect 11 major cards with
 * 1 marked and 7 minor ones with 2. The marked major card is “Unidentified items”, which “Expand
 * all” under “DM tools” must open alone, so marking a second one changes that result too.
 */
export const money: FeatureArea = {
  id: 'money',
  chip: 'Loot & money',
  title: 'Loot & money',
  lead: 'Every coin the party finds, earns, shares or loses, in one book that adds up.',
  shots: ['ledger', 'loot'],
  major: [
    {
      title: 'Coins and purses',
      summary: 'Each character has a purse, and a party fund holds what belongs to everybody.',
      details: [
        'Copper, silver, electrum, gold and platinum are counted coin by coin.',
        'Payments give exact change.',
        'Give coins or items to another character, and the party chat tells of it.',
      ],
      help: 'currency',
    },
    {
      title: 'Even coin split',
      summary: 'Divide coins evenly among the characters you tick.',
      details: [
        'The preview shows each share before anything moves.',
        'Copper that can’t be divided stays where it was, goes to the party fund or to one of you, or takes turns.',
        'Pressing again after a lost connection never pays twice.',
      ],
      help: 'currency',
    },
    {
      title: 'Treasure pool claims',
      summary: 'Players mark Need, Greed or Pass, and the DM hands the items out.',
      details: [
        'The DM chooses, lets the claimants roll, or goes round in turn. Need comes before Greed.',
        'Whoever has received less so far can be favored.',
        'Claims can change until an item is resolved.',
      ],
      help: 'currency',
    },
    {
      title: 'Fairness ledger',
      summary: 'See how much loot each character has received, in coins and in items.',
      details: [
        'Compare everybody with the party’s average, for a session or the whole campaign.',
        'Open a total to read the receipts behind it.',
      ],
      help: 'currency',
    },
    {
      title: 'Sell & split',
      summary: 'Sell what a party fund owns and share the proceeds in the same step.',
      details: ['Review the sale and each share first.', 'Everything happens, or nothing does.'],
      help: 'currency',
    },
    {
      title: 'Make change',
      summary: 'Swap coins of a purse for others.',
      details: ['You see what you give and what you get.', 'The purse is worth the same afterwards.'],
      help: 'currency',
    },
    {
      title: 'Return to party (DM)',
      summary: 'When a character leaves, the DM can bring their items and coins back.',
      details: [
        'Choose what returns, and to which party fund.',
        'The items can go into the treasure pool for the party to claim.',
      ],
      help: 'currency',
    },
    {
      title: 'Economy health (DM)',
      summary: 'The DM sees where the party’s money comes from and where it goes.',
      details: [
        'Compare sessions or in-game weeks.',
        'Hold the party’s wealth against a table for its level, or against a target of your own.',
      ],
      help: 'dm-feature-screens',
    },
    {
      title: 'Unidentified items',
      summary: 'Players read the name and value that you choose, until you identify the item.',
      details: [
        'Its own name, notes and value stay with you.',
        'Identify it once, and everybody who can see the item reads what it is.',
      ],
      help: 'currency',
      dm: true,
    },
    {
      title: 'Activity ledger',
      summary: 'Every movement of money has its line, with the account and the time.',
      details: [
        'Nothing is erased: a second line takes back a mistake.',
        'When a session ends, its lines stay readable in the session’s report.',
      ],
      help: 'currency',
    },
    {
      title: 'Bank and loans',
      summary: 'Ask for a loan, see what you owe and pay it back.',
      details: [
        'The coins arrive once the DM approves.',
        'Interest and installments follow the days in your game.',
        'Before you repay, you see how much of it is interest.',
      ],
      help: 'loans',
    },
  ],
  minor: [
    { title: 'Add loot', text: 'Give out coins or an item in seconds, made up or from the open rules.', dm: true },
    { title: 'My Finances', text: 'A player’s own debts, agreements and transactions on one page.', help: 'loans' },
    {
      title: 'Party companion funds',
      text: 'Let the party read what its companions carry, or keep it private.',
      dm: true,
    },
    { title: 'Exactly-once retries', text: 'Press again after a lost connection: it still counts once.' },
    { title: 'Item details', text: 'Items have notes, weight, charges and attunement.', help: 'characters' },
    { title: 'Ledger CSV export', text: 'Take the ledger along into a spreadsheet.', help: 'modes' },
    {
      title: 'Property deeds',
      text: 'A property’s deed names its owner and place, and goes along when it changes hands.',
      help: 'property-operations',
    },
  ],
}
