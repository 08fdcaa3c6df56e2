/*
 * Turns a realm's conditions into sentences: a summary, the effect of rarity, sample prices and a
 * list of changes. Where a stored realm comes in, it is normalized first, so a damaged or empty
 * record still yields text. The sample prices come from the real list-price rules and therefore
 * follow any change to them.
 */
import { copperToDollars, formatCopper } from '../../base/money/money-text.ts'
import { listPrice } from './list-price.ts'
import { rarityAdders } from './price-tables.ts'
import { normalizeRealm, realmTroubles, seasonName, troubleLevel } from './realm-conditions.ts'

interface RealmTextOptions {
  /** False leaves the modern dollars out. */
  dollars?: boolean
}

/** The season and the realm's troubles in one line: "Winter · heavy war · roads closed." */
export function realmSummary(value: unknown, options: RealmTextOptions): string {
  const realm = normalizeRealm(value)
  // A trouble too slight to mention leaves false, which is filtered out before joining. Roads run
  // the other way: a low value is the bad one, and the usual 1 says nothing.
  const words = [
    seasonName(realm.season),
    realm.shortage >= 1.5 ? 'severe shortage' : realm.shortage >= 0.5 && 'shortage',
    realm.war >= 1.5 ? 'heavy war' : realm.war >= 0.5 && 'war',
    realm.plague >= 1.5 ? 'plague' : realm.plague >= 0.5 && 'illness',
    realm.roads <= 0.5 ? 'roads closed' : realm.roads >= 1.5 && 'roads busy',
  ]
  const summary = `${words.filter(Boolean).join(' · ')}.`
  // Only an explicit false drops the dollars; leaving the option out keeps them.
  return options.dollars === false ? summary : `${summary} 1 gp is about ${copperToDollars(100, realm.gpDollars)}.`
}

export function rarityPriceText(scarcity: number): string {
  // At scarcity 0 all rarities cost the list price; an adder of 0.7 at scarcity 1 gives 170%.
  const percent = (adder: number) => Math.round((1 + adder * scarcity) * 100)
  return `Rare items are about ${percent(rarityAdders.rare)}% of the list price. Magic items are about ${percent(rarityAdders.magic)}%. A shop's own price adjustment applies after that.`
}

/** Two prices that anyone can judge: a loaf and a coat of mail. */
export function examplePricesText(value: unknown, options: RealmTextOptions): string {
  const realm = normalizeRealm(value)
  const usual = { wealth: 'modest', priceScale: 1, realm } as const
  const text = (copper: number) =>
    options.dollars === false
      ? formatCopper(copper)
      : `${formatCopper(copper)} (${copperToDollars(copper, realm.gpDollars)})`
  const loaf = listPrice(2, { ...usual, rarity: 'common', category: 'provisions' })
  const shirt = listPrice(7500, { ...usual, rarity: 'rare', category: 'smith' })
  return `Example: a shop of average wealth charges ${text(loaf)} for a barley loaf and ${text(shirt)} for a mail shirt.`
}

export function percentText(value: number): string {
  return `${Math.round(value * 100)}%`
}

/** What was changed about the realm, as the controls have it: "Season Spring → Winter · War Peace → Unrest (80%)". */
export function realmChangeText(before: unknown, after: unknown): string {
  const realms = [normalizeRealm(before), normalizeRealm(after)]
  const told: [label: string, values: string[]][] = [
    ['Season', realms.map(({ season }) => seasonName(season))],
    ...realmTroubles.map(({ label, field, levels }): [string, string[]] => [
      label,
      realms.map(({ [field]: value }) => {
        // A value between levels takes the nearest level's name and adds its percent: war at 0.8
        // reads "Unrest (80%)".
        const level = troubleLevel(value)
        return value === level ? levels[level] : `${levels[level]} (${percentText(value)})`
      }),
    ]),
    ['Inflation', realms.map(({ inflation }) => percentText(inflation))],
    ['Value of 1 gp', realms.map(({ gpDollars }) => `$${Math.round(gpDollars)}`)],
  ]
  // Compares the texts and not the numbers, so a change too small to show is left out. With no
  // change the result is an empty string.
  return told
    .filter(([, [from, to]]) => from !== to)
    .map(([label, values]) => `${label} ${values.join(' → ')}`)
    .join(' · ')
}
