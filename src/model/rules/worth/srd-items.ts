import { readMoney } from '../../base/money/read-money.ts'
import { armors, firearms, gear, gearOf2014, gearOf2024, weapons } from './srd-gear.ts'
import { magicItems } from './srd-magic-items.ts'

type MagicRarity = keyof typeof magicItems
export type SrdEdition = '2014' | '2024'

/** What the System Reference Document has an item cost. */
export interface SrdItem {
  name: string
  edition: SrdEdition
  copper: number
  /** 0 where none is printed. */
  weightLb: number
  /** Gear with a listed price; a magic item with one; or one that its rarity prices. */
  kind: 'g' | 'm' | `m:${MagicRarity}`
}

const rarityCopper: Record<MagicRarity, number> = {
  common: 5000,
  uncommon: 40_000,
  rare: 400_000,
  'very rare': 4_000_000,
  legendary: 20_000_000,
}

/** What is used up with its first use is worth half. */
const usedUp = /^(?:Potion|Oil|Philter|Spell Scroll|Arrow) /

function linesOf(text: string): string[] {
  return text.trim().split('\n')
}

function readGear(edition: SrdEdition, ...texts: string[]): SrdItem[] {
  return texts.flatMap(linesOf).map((line) => {
    const [, name = '', price = '', weight = 0] = /^(.+): ([^,]+)(?:, (.+))?$/.exec(line) ?? []
    return { name, edition, copper: readMoney(price, 'gp').copper ?? 0, weightLb: Number(weight), kind: 'g' }
  })
}

function magicItem(edition: SrdEdition, name: string, rarity: MagicRarity, weightLb = 0): SrdItem {
  const share = rarity !== 'common' && usedUp.test(name) ? 0.5 : 1
  return { name, edition, copper: rarityCopper[rarity] * share, weightLb, kind: `m:${rarity}` }
}

const [weapons2014, weapons2024, armors2014] = [
  readGear('2014', weapons),
  // The newer book makes warhammers heavier.
  readGear('2024', weapons, firearms).map((item) => (item.name === 'Warhammer' ? { ...item, weightLb: 5 } : item)),
  readGear('2014', armors),
]
const armors2024 = armors2014.map((item): SrdItem => ({ ...item, edition: '2024' }))

/** "Longsword (+1)" and all the others. */
function withBonus(items: readonly SrdItem[], rarities: readonly MagicRarity[]): SrdItem[] {
  return items.flatMap(({ name, edition, weightLb }) =>
    rarities.map((rarity, index) => magicItem(edition, `${name} (+${index + 1})`, rarity, weightLb)),
  )
}

const swords = ['Greatsword', 'Longsword', 'Rapier', 'Scimitar', 'Shortsword']
const axes = ['Handaxe', 'Battleaxe', 'Greataxe']

/** The weapons that these can be. */
const magicWeapons = new Map([
  ...['Dragon Slayer', 'Flame Tongue', 'Frost Brand', 'Defender', 'Holy Avenger', 'Luck Blade', 'Nine Lives Stealer']
    .concat('Dancing Sword', 'Sword of Life Stealing', 'Sword of Wounding')
    .map((name) => [name, swords] as const),
  ['Berserker Axe', axes],
  ['Giant Slayer', [...axes, ...swords]],
])

const magic2014 = (Object.keys(magicItems) as MagicRarity[]).flatMap((rarity) =>
  linesOf(magicItems[rarity]).flatMap((line) => {
    const [name = '', forms] = line.split(': ')
    const kinds = forms?.split(', ') ?? magicWeapons.get(name) ?? []
    const items = kinds.map((kind) => magicItem('2014', `${name} (${kind})`, rarity, weightOf(kind)))
    return forms ? items : [magicItem('2014', name, rarity), ...items]
  }),
)

const scrolls2024 = (
  ['uncommon', 'uncommon', 'rare', 'rare', 'very rare', 'very rare', 'very rare', 'legendary'] as const
).map((rarity, index) => magicItem('2024', `Spell Scroll (Level ${index + 2})`, rarity))

function weightOf(kind: string): number {
  const isOf = ({ name }: SrdItem) => name === kind || name === `${kind} Armor`
  return [...weapons2014, ...armors2014].find(isOf)?.weightLb ?? 0
}

/**
 * Prices of SRD 5.1 and SRD 5.2 by Wizards of the Coast LLC, under CC BY 4.0. What isn't certain stands nowhere here: the
 * newer edition's magic items find the older one's.
 */
export const srdItems: readonly SrdItem[] = [
  ...weapons2014,
  ...armors2014,
  ...readGear('2014', gear, gearOf2014),
  { name: 'Potion of Healing', edition: '2014', copper: 5000, weightLb: 0.5, kind: 'm' },
  ...withBonus(weapons2014, ['uncommon', 'rare', 'very rare']),
  ...withBonus(armors2014, ['rare', 'very rare', 'legendary']),
  ...weapons2014.map(({ name, weightLb }) => magicItem('2014', `Vicious Weapon (${name})`, 'rare', weightLb)),
  ...magic2014,
  ...weapons2024,
  ...armors2024,
  ...readGear('2024', gear, gearOf2024),
  ...scrolls2024,
  ...withBonus(weapons2024, ['uncommon', 'rare', 'very rare']),
  ...withBonus(armors2024, ['rare', 'very rare', 'legendary']),
]
