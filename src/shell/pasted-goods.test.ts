/*
 * Checks how pasted text becomes goods: lists, spreadsheet rows, chat messages and shop pages in
 * several languages. Each text goes in as a faked clipboard event, and pastedGoods gives back
 * strings for name, price and quantity, or undefined where the text is left to the field. The keys
 * of the form decide what else is kept, so some tests pass one and others none. Where numbers
 * matter, the goods go on through readPasted. Dropped columns are told by toast.warning, a shared
 * object that two tests spy on, so the order of the pastes counts there.
 */
import type { ClipboardEvent } from 'react'
import { expect, test, vi } from 'vitest'
import { toast } from '#platform/toasts.ts'
import { pastedGoods } from './pasted-goods.ts'
import { readPasted } from './read-pasted.ts'

/**
 * Has only what pastedGoods touches: getData, which gives the same text for any format and however
 * often it is read, and preventDefault, which does nothing. The rest of ClipboardEvent is absent,
 * so the cast has to go through unknown, and code that reads another member would find undefined
 * here.
 */
const eventWith = (text: string) =>
  ({ clipboardData: { getData: () => text }, preventDefault: () => {} }) as unknown as ClipboardEvent
/**
 * Passes no form, so notes, category and weight have no field. Each good becomes one string in
 * which an empty price and quantity leave their bars standing, as in 'Rope |  | '. An undefined
 * result passes through the ?. and so shows that the text was refused.
 */
const paste = (text: string) =>
  pastedGoods(eventWith(text))?.map(({ name, price, quantity }) => [name, price, quantity].join(' | '))

// A row is a pasted text and the goods expected of it, undefined where the paste is left to the
// browser. Some rows are near twins: in 'Bow 25g' above 'Bread - 2s' no coin is written in full
// and two short ones end their lines, so plainText adds a p and gives 25gp and 2sp, while 'Flour
// 500g 1 sp' has a full coin and keeps its g. The rows spread in at the end put 'Rope' above a
// line whose commas only describe one thing, which must stay whole.
test.each([
  ['Rope; silk', undefined],
  ['Chest with 20 gp and 5 sp', undefined],
  ['Longsword 15 gp', ['Longsword | 15 gp | ']],
  [
    'Loot: 35gp, 12sp, 2 potions of healing, ring (worn, 25 gp), and a map',
    ['35gp, 12sp |  | ', 'potions of healing |  | 2', 'ring (worn) | 25 gp | ', 'a map |  | '],
  ],
  [
    'We found 5 gp, 3 gems and 12 sp\nLoot: 2 potions, a ring (25 gp) and 35 gp',
    ['5 gp |  | ', 'gems |  | 3', '12 sp |  | ', 'potions |  | 2', 'a ring | 25 gp | ', '35 gp |  | '],
  ],
  ['Goblins: 12 gp, 30 sp, rusty sword', ['12 gp, 30 sp |  | ', 'rusty sword |  | ']],
  ['Goblins: 12 gp 30 sp, rusty sword', ['12 gp 30 sp |  | ', 'rusty sword |  | ']],
  ['Lantern: 1 gp 25 cp, Rope: 1 gp', ['Lantern | 1 gp 25 cp | ', 'Rope | 1 gp | ']],
  ['120 gp and a ring, 50 gp', ['120 gp |  | ', 'a ring | 50 gp | ']],
  ['14gp; 3 daggers', undefined],
  ['bow 25gp, 3 potions 50gp each and rope 1gp', ['bow | 25gp | ', 'potions | 50gp | 3', 'rope | 1gp | ']],
  ['Bow 25g\nBread - 2s', ['Bow | 25gp | ', 'Bread | 2sp | ']],
  ['Flour 500g 1 sp\nSalt 100g', ['Flour 500g | 1 sp | ', 'Salt 100g |  | ']],
  ['**Weapons**\n- Bow — 25 gp\n\n**Potions**\n- Antitoxin — 50 gp', ['Bow | 25 gp | ', 'Antitoxin | 50 gp | ']],
  ['Armor\tCost\nLight Armor\nPadded\t5 gp\nHeavy Armor\nPlate\t1,500 gp', ['Padded | 5 gp | ', 'Plate | 1,500 gp | ']],
  ['Rope\t1,50\t6', ['Rope | 1,50 | 6']],
  ['Sword +1\t1000\nShield\t10', ['Sword +1 | 1000 | ', 'Shield | 10 | ']],
  ['Tower\t\t\n\tPearl\t9 gp\n\tOpal\t1 gp', ['Tower |  | ', 'Pearl | 9 gp | ', 'Opal | 1 gp | ']],
  [
    'Session\tItem\tGP\tShare (5)\n58\tHoard\t2500\t500\n59\tOpal\t750\t150',
    ['Hoard | 2500 gp | ', 'Opal | 750 gp | '],
  ],
  ['Magic item\tAttuned\nCloak\tyes\nRing\tno', ['Cloak |  | ', 'Ring |  | ']],
  ['| Item | Price |\n|:---|---|\n| Rope | 1 gp |\n| Torch | 1 cp |', ['Rope | 1 gp | ', 'Torch | 1 cp | ']],
  ['Ale......4 cp\nWine … 2 sp', ['Ale | 4 cp | ', 'Wine | 2 sp | ']],
  ['Weapons\nPike\t2\nArmor\nShield\t10', ['Pike | 2 | ', 'Shield | 10 | ']],
  ['Ale 4 cp\nWine\t2 sp\nBread 2 cp', ['Ale | 4 cp | ', 'Wine | 2 sp | ', 'Bread | 2 cp | ']],
  [
    "\nHealer's kit≈ $1,250 modern\n\n2 left · Why this price?\n\n5 gp\nBuy 5 gp\nBed\n\nWhy this price?\n\n8 cp\nBuy 8 cp",
    ["Healer's kit | 5 gp | 2", 'Bed | 8 cp | '],
  ],
  ['Rope\nTorch\n', ['Rope |  | ', 'Torch |  | ']],
  ['・ロープ：１ｇｐ\n・松明、２cp', ['ロープ | 1gp | ', '松明 | 2cp | ']],
  ['ロープ 1 gp、松明 2 cp', ['ロープ | 1 gp | ', '松明 | 2 cp | ']],
  ['Seil;1 GM;6 Stück\r\nZelt;2 KM;2', ['Seil | 1 gp | 6', 'Zelt | 2 cp | 2']],
  ['Item\tStock\tWeight\tPrice (sp)\nRope\t6\t10\t15\nTent\t\t20\t2 gp', ['Rope | 15 sp | 6', 'Tent | 2 gp | ']],
  ['Ware;GM;Menge\n"Kerze ""lang""";0,5;3', ['Kerze "lang" | 0,5 gp | 3']],
  ['Loot of the tower\t\t\n\t\t\nItem\tQty\tValue\nPearl\t12\t100', ['Pearl | 100 | 12']],
  ['Rope\t\t\nTent\t2 gp\t3', ['Rope |  | ', 'Tent | 2 gp | 3']],
  ['Ware;Menge\nSeil;6', ['Seil |  | 6']],
  ['Qty\tItem\tCost\n2\tRope\t1 gp\n10\tTorch\t1', ['Rope | 1 gp | 2', 'Torch | 1 | 10']],
  ['Naziv\tKomada\tNovac\nMač\t3\t15 gp\nUže\t5\t—', ['Mač | 15 gp | 3', 'Uže | — | 5']],
  [
    '1\tSword\tWeapon\t15 gp\n2\tTent\tGear\t2 gp\n3\tRope\tGear\t1 gp',
    ['Sword | 15 gp | ', 'Tent | 2 gp | ', 'Rope | 1 gp | '],
  ],
  ['Item\tWeight\tCost\nRope\t10\t1 gp\nTent\t20 lb.\t2', ['Rope | 1 gp | ', 'Tent | 2 | ']],
  ['Item\tCharges\tValue\tPage\nWand\t7\t2,000 gp\t211\nRing\t\t50\t150', ['Wand | 2,000 gp | ', 'Ring | 50 | ']],
  ['Item\tGP\tSP\nRing\t15\t5\nRope\t\t8\nNote\t—\t', ['Ring | 15 gp 5 sp | ', 'Rope | 8 sp | ', 'Note |  | ']],
  ['Item\tQty\tTotal value\tEach (gp)\nPearl\t12\t1200\t100\nTotal\t\t1200\t', ['Pearl | 100 gp | 12']],
  ['Item\tQty\tTotal\nPearl\t12\t1200\nRuby\t2\t1000', ['Pearl |  | 12', 'Ruby |  | 2']],
  ['Thing\tNo.\tWorth (each)\nBow\t1\t50 gp\nArrows\t60\t5 cp', ['Bow | 50 gp | 1', 'Arrows | 5 cp | 60']],
  ['Item\tNo.\tQty\tPrice\nRope\t1017\t2\t1 gp\nTent\t1018\t1\t2 gp', ['Rope | 1 gp | 2', 'Tent | 2 gp | 1']],
  ['Ring\tSilver\nCup\tGold', ['Ring |  | ', 'Cup |  | ']],
  ['Ware\tPreis\tLager\nSeil\t1 GM\t3', ['Seil | 1 gp | 3']],
  [
    'Gold\tSP\tCP\n1,340\t\t21\n\t\t\nItem\t#\tValue\nRuby\t3\t50\nOpal\t1\t100',
    ['1,340 gp, 21 cp |  | ', 'Ruby | 50 | 3', 'Opal | 100 | 1'],
  ],
  ['GP\tSP\n12\t5', ['12 gp, 5 sp |  | ']],
  ['TRUE\tRuby\t50 gp\nFALSE\tOpal\t100 gp', ['Ruby | 50 gp | ', 'Opal | 100 gp | ']],
  ['Gold things\tQty\nRing\t2', ['Ring |  | 2']],
  ['10-foot pole\t5 cp\t3', ['10-foot pole | 5 cp | 3']],
  ['Sword\t#REF!\t2\nRope\t—\t4', ['Sword | #REF! | 2', 'Rope | — | 4']],
  ['"Sword\nof dawn"\t15 gp\t2\n6" pipe\t1 gp\t4', ['Sword of dawn | 15 gp | 2', '6" pipe | 1 gp | 4']],
  ['Ware;Preis pro Dutzend;Vorrat\nFackel;1 SM;24', ['Fackel | 1 sp pro Dutzend | 24']],
  ['Besitzer\tGegenstand\tWert\nJörg\tSeil\t1 GM', ['Seil | 1 gp | ']],
  ['Name,Qty,Price\n"Boots, elven",2x,"1,200 gp"\nRope,1,1', ['Boots, elven | 1,200 gp | 2', 'Rope | 1 | 1']],
  ['Rope; silk\nSeil, 15 m\nZelt, 2 Mann', ['Rope; silk |  | ', 'Seil, 15 m |  | ', 'Zelt, 2 Mann |  | ']],
  [
    'My things:\n- 2x Tent (2 gp each)\n• 20 Pfeile\n1. Torch x5\n* Amulett "Möwe" – 1,200 GM\nTotal: 9 gp',
    ['Tent | 2 gp | 2', 'Pfeile |  | 20', 'Torch |  | 5', 'Amulett "Möwe" | 1,200 gp | '],
  ],
  [
    '50 ft rope\n10-foot pole\n20 gp\nPouch of 20 gp',
    ['50 ft rope', '10-foot pole', '20 gp', 'Pouch of 20 gp'].map((name) => `${name} |  | `),
  ],
  ['1,200 gp\n2100 cp, 1150 sp\nRuby, 50 gp', ['1,200 gp |  | ', '2100 cp, 1150 sp |  | ', 'Ruby | 50 gp | ']],
  [
    'Rope 1 gp\nLantern of dusk, +1 2 gp, 5 sp (about $500 modern)\n3 gp 5 sp\nBox with 2 gold',
    ['Rope | 1 gp | ', 'Lantern of dusk, +1 | 2 gp, 5 sp | ', '3 gp 5 sp |  | ', 'Box with 2 gold |  | '],
  ],
  [
    'Arrows (20) 1 gp\n2 gold rings\n20 gold in the bank\nFlour, 1 lb.\n2x4 plank',
    [
      'Arrows (20) | 1 gp | ',
      'gold rings |  | 2',
      '20 gold in the bank |  | ',
      'Flour, 1 lb. |  | ',
      '2x4 plank |  | ',
    ],
  ],
  ['(1) Rope\n(2) Tent\n(3) Torch', ['Rope |  | ', 'Tent |  | ', 'Torch |  | ']],
  ['Blade 5,000 gp\nRing - 3,500 gp', ['Blade | 5,000 gp | ', 'Ring | 3,500 gp | ']],
  ['Dolch, 2,5 GM, 0,5 kg\nÖl, 0,01 GM, 1,5 kg', ['Dolch | 2,5 gp | ', 'Öl | 0,01 gp | ']],
  ['Dolch 2,5 GM 0,5 kg\n1,5 kg Mehl 1,5 SM', ['Dolch | 2,5 gp | ', '1,5 kg Mehl | 1,5 sp | ']],
  ['Dagger 2 gp, 5 sp\nÖl, 7 SM, 5 KM', ['Dagger | 2 gp, 5 sp | ', 'Öl | 7 sp, 5 cp | ']],
  ['Dagger 2 gp, 5 sp\nShield 7 gp, 5 sp', ['Dagger | 2 gp, 5 sp | ', 'Shield | 7 gp, 5 sp | ']],
  ['Rope,3,2 gp\nTorch,5,1 cp', ['Rope | 2 gp | 3', 'Torch | 1 cp | 5']],
  ['Rope, silk\nTent, 2 gp\nTorch, 1 cp', ['Rope, silk |  | ', 'Tent | 2 gp | ', 'Torch | 1 cp | ']],
  ['## Gear\n- **Rope** – 2 gp\n- 3 Tents', ['Rope | 2 gp | ', 'Tents |  | 3']],
  ['Ürün\tAdet\tFiyat\nHalat\t6\t1,5\nÇadır\t3\t2', ['Halat | 1,5 | 6', 'Çadır | 2 | 3']],
  ['السعر\tالكمية\tالاسم\n١\t٦\tحبل\n٢٫٥\t٣\tخيمة', ['حبل | 1 | 6', 'خيمة | 2.5 | 3']],
  ['名前\t数量\t価格\nロープ\t６\t１\nテント\t３\t２ gp', ['ロープ | 1 | 6', 'テント | 2 gp | 3']],
  [
    'Lina 2 szt. – 5 sz\nCorda, 3 unid.: 2 sz\n밧줄 2개 5 sz\n10 sztuk pochodni',
    ['Lina | 5 gp | 2', 'Corda | 2 gp | 3', '밧줄 | 5 gp | 2', 'pochodni |  | 10'],
  ],
  ['रस्सी ५ gp\nमशाल २٫५ gp', ['रस्सी | 5 gp | ', 'मशाल | 2.5 gp | ']],
  ['Tên\tGiá\tSố lượng\nDây thừng\t2,5\t6\nLều\t2\t3', ['Dây thừng | 2,5 | 6', 'Lều | 2 | 3']],
  ['ชื่อ\tจำนวน\tราคา\nเชือก\t๖\t๑\nเต็นท์\t๓\t๒', ['เชือก | 1 | 6', 'เต็นท์ | 2 | 3']],
  ['\tRope\t2\t\n\tTent\t3\t', ['Rope | 2 | ', 'Tent | 3 | ']],
  ['3\tPotion\t50\n10\tTorch\t0.01', ['Potion | 50 | 3', 'Torch | 0.01 | 10']],
  [
    'Item Cost Weight\nAcid 25 gp 1 lb.\nOil\n(flask) 1 sp 1 lb.\nWhistle 5 cp —',
    ['Acid | 25 gp | ', 'Oil (flask) | 1 sp | ', 'Whistle | 5 cp | '],
  ],
  [
    'Name\tCost\tWeight\nSimple Melee Weapons\t\t\nClub\t1 sp\t2 lb.\nMace\t5 gp\t4 lb.',
    ['Club | 1 sp | ', 'Mace | 5 gp | '],
  ],
  [
    'Martial Ranged Weapons\nNet 1 gp 3 lb.\n2 x 50 gp pearl\n20 gp in a pouch\n20 gp for ale',
    ['Net | 1 gp | ', 'pearl | 50 gp | 2', '20 gp in a pouch |  | ', '20 gp for ale |  | '],
  ],
  [
    'Coins: 450 gp, 20 pp\nGems: 3 rubies worth 100 gp each\nArt: ewer valued at 25 gp',
    ['450 gp, 20 pp |  | ', 'rubies | 100 gp | 3', 'ewer | 25 gp | '],
  ],
  [
    'Bed (shared) 5sp/night\nStew, 3 sp per day\nAle: 2 sp a gallon\nRations (5 sp/day) x5',
    [
      'Bed (shared) (per night) | 5sp | ',
      'Stew (per day) | 3 sp | ',
      'Ale (per gallon) | 2 sp | ',
      'Rations (per day) | 5 sp | 5',
    ],
  ],
  ['[19:04, 12/3/2026] Dana: 3 potions\n[12.03.26, 19:05:01] Tom K.: - Rope 1gp', ['potions |  | 3', 'Rope | 1gp | ']],
  ['12.03.26, 19:04 - Ania: 2 liny (1 sz każda)\n12.03.26, 19:05 - Jan K.: 35 sz', ['liny | 1 gp | 2', '35 gp |  | ']],
  ['We found 120 gp, 35 sp and 12 cp', ['120 gp, 35 sp and 12 cp |  | ']],
  ['Encontramos 120 po y un anillo', ['120 gp |  | ', 'un anillo |  | ']],
  ['3 gemas de 50 po cada una\nBolsa de 20 po', ['gemas | 50 gp | 3', 'Bolsa de 20 gp |  | ']],
  [
    'Shield - 10 gp, -10%\nChain mail 75 gp → 60 gp\nStable 5 sp – 1 gp\nBox 2d6 x 10 gp\nBoat 1.5k gp',
    [
      'Shield (-10%) | 10 gp | ',
      'Chain mail (was 75 gp) | 60 gp | ',
      'Stable 5 sp – 1 gp |  | ',
      'Box 2d6 x 10 gp |  | ',
      'Boat | 1500 gp | ',
    ],
  ],
  [
    'Ruby (50 gp), pearl worth 100 gp, and two garnets (10 gp each)\nNine Lives Stealer\nzwei Fackeln (je 1 KM)',
    ['Ruby | 50 gp | ', 'pearl | 100 gp | ', 'garnets | 10 gp | 2', 'Nine Lives Stealer |  | ', 'Fackeln | 1 cp | 2'],
  ],
  [
    'Rope\nTorch 1 cp\nOil flasks, 4\nSpikes, 10',
    ['Rope |  | ', 'Torch | 1 cp | ', 'Oil flasks, 4 |  | ', 'Spikes, 10 |  | '],
  ],
  [
    'A chest contains 180 sp, 30 gp, and a key\n> Bag – 5 gp',
    ['A chest contains 180 sp, 30 gp, and a key |  | ', 'Bag | 5 gp | '],
  ],
  [
    '3 x Potion @ 50 gp = 150 gp\n2 Ropes (1 gp each) = 2 gp\nTent x2 3 gp (6 gp total)',
    ['Potion | 50 gp | 3', 'Ropes | 1 gp | 2', 'Tent | 3 gp | 2'],
  ],
  [
    'ten foot pole 5 cp\ntwo person tent\nTen Towns map\nthree wolf pelts\ntwo handed sword',
    [
      'ten foot pole | 5 cp | ',
      'two person tent |  | ',
      'Ten Towns map |  | ',
      'wolf pelts |  | 3',
      'two handed sword |  | ',
    ],
  ],
  [
    'Rapier 25 gold pieces\nSling: one silver piece\nBow: twenty-five gold pieces\nRing, silver, 5 gp\nSoma\nthree wishes scroll',
    [
      'Rapier | 25 gold pieces | ',
      'Sling | 1 silver piece | ',
      'Bow: twenty-five gold pieces |  | ',
      'Ring, silver | 5 gp | ',
      'Soma |  | ',
      'three wishes scroll |  | ',
    ],
  ],
  [
    'Pouch of 2,000 gp\nRope (50 ft, 1 gp)\nLyre - ~30 gp\n2 Arrows (20)\n3 gold-plated helms\nNet - 1 gp - 5\nAwl, qty 4, 2 gp',
    [
      'Pouch of 2,000 gp |  | ',
      'Rope (50 ft) | 1 gp | ',
      'Lyre | 30 gp | ',
      'Arrows (20) |  | 2',
      'gold-plated helms |  | 3',
      'Net | 1 gp | 5',
      'Awl | 2 gp | 4',
    ],
  ],
  [
    '5 vials (10 gp total)\n3 daggers – 6 gp total\nParty total: 16 gp',
    ['vials (10 gp total) |  | 5', 'daggers – 6 gp total |  | 3'],
  ],
  ['Mirror 10gp; ring 25gp; comb 5gp', ['Mirror | 10gp | ', 'ring | 25gp | ', 'comb | 5gp | ']],
  [
    'Bow 25 gp | Rope 1 gp\nNet 1 gp / Awl 2 gp',
    ['Bow | 25 gp | ', 'Rope | 1 gp | ', 'Net | 1 gp | ', 'Awl | 2 gp | '],
  ],
  // The first price was crossed out.
  ['Bow 25 gp 20 gp\nPlate (1,500 gp 1,200 gp)', ['Bow (was 25 gp) | 20 gp | ', 'Plate (was 1,500 gp) | 1,200 gp | ']],
  ['Pack - 1g 5s\nCandle (1c) x5\nElixir x3 50g ea', ['Pack | 1gp 5sp | ', 'Candle | 1cp | 5', 'Elixir | 50gp | 3']],
  [
    '10 Fackeln, 1 KM das Stück\nCorde 1 GM la pièce\nBow (25 GM) [2]\n2 Pikes x 5 GM',
    ['Fackeln | 1 cp | 10', 'Corde | 1 gp | ', 'Bow | 25 gp | 2', 'Pikes | 5 gp | 2'],
  ],
  ['We found: 340 gp, 2 elixirs and a +1 dagger', ['340 gp |  | ', 'elixirs |  | 2', 'a +1 dagger |  | ']],
  ['Loot from the crypt - 12 gp, ring (75 gp), a map', ['12 gp |  | ', 'ring | 75 gp | ', 'a map |  | ']],
  [
    '(15 gp) Pike\n(2 gp) Dagger\nElixir (50 gp): heals 2d4',
    ['Pike | 15 gp | ', 'Dagger | 2 gp | ', 'Elixir (heals 2d4) | 50 gp | '],
  ],
  ['d4\tItem\n1\tPike\n2\tRope\n3\tTent\n4\tAwl', ['Pike', 'Rope', 'Tent', 'Awl'].map((name) => `${name} |  | `)],
  ['Ihr findet 12 GM, einen Rubin (50 GM) und 2 Pfeile', ['12 gp |  | ', 'einen Rubin | 50 gp | ', 'Pfeile |  | 2']],
  ['dos pociones de vida a 50 po\nMula 8 to 10 po', ['pociones de vida | 50 gp | 2', 'Mula 8 to 10 gp |  | ']],
  ['Item\tPrice per pc\nRope\t5', ['Rope | 5 | ']],
  ['Item\tQty\tValue\tValue each\nRuby\t3\t300 gp\t100 gp', ['Ruby | 100 gp | 3']],
  ['Wine, common, 2 sp\nWine, fine, 10 gp', ['Wine, common | 2 sp | ', 'Wine, fine | 10 gp | ']],
  [
    '6 torches, 2 ropes, and 1 tent\n3 vials, 50 ml\n2 rings, 1 of gold',
    ['torches |  | 6', 'ropes |  | 2', 'tent |  | 1', 'vials, 50 ml |  | 3', 'rings, 1 of gold |  | 2'],
  ],
  ['Rope\nTorch\nRing\n50 gp', ['Rope |  | ', 'Torch |  | ', 'Ring |  | ', '50 gp |  | ']],
  [
    'Map\nRope\nRing\n50 gp\nKey\n20 gp',
    ['Map', 'Rope', 'Ring', '50 gp', 'Key', '20 gp'].map((name) => `${name} |  | `),
  ],
  ['Beads (bag of\n1,000) 1 gp 2 lb.\nRope 1 gp 5 lb.', ['Beads (bag of 1,000) | 1 gp | ', 'Rope | 1 gp | ']],
  [
    'Rope\nTorch\nMap\n20 gp\n10 sp\n5 cp',
    ['Rope', 'Torch', 'Map', '20 gp', '10 sp', '5 cp'].map((name) => `${name} |  | `),
  ],
  ['Item,Discount,Price,Stock\nRope,10%,2,5\nTent,5%,3,6\n,,5,', ['Rope | 2 | 5', 'Tent | 3 | 6']],
  ['Corde\t6\t1 po\nTente\t3\t5 pa', ['Corde | 1 gp | 6', 'Tente | 5 sp | 3']],
  ['Artigo\tQtd.\tPreço\nCorda\t6\t1 po\nÓleo\t3\t5 pp', ['Corda | 1 gp | 6', 'Óleo | 5 sp | 3']],
  ['Dana — Today at 7:04 PM\nRope 1 gp\nJo\n — \n19:06\nTorch 1 cp', ['Rope | 1 gp | ', 'Torch | 1 cp | ']],
  ['Dana\n  7:04 PM\nRope 1 gp\n7:05\nTorch 1 cp', ['Dana |  | ', 'Rope | 1 gp | ', 'Torch | 1 cp | ']],
  ['Bruna, [12.03.2026 19:04]\nCorda 1 gp', ['Corda | 1 gp | ']],
  ['Corde 1 po 5 pa\nBourse de 20 po\n20 po', ['Corde | 1 gp 5 sp | ', 'Bourse de 20 gp |  | ', '20 gp |  | ']],
  ['Objet\tPO\tPA\tPC\tPJ\nCorde\t1\t2\t\tZoé\nSac\t\t\t4\tLéo', ['Corde | 1 gp 2 sp | ', 'Sac | 4 cp | ']],
  [
    'Item\tQty\tValue\nWEAPONS\t\t\nPike\t2\t5 gp\nWeapons subtotal\t2\t10 gp\nGold\t340\t340 gp\nTotal party loot\t\t350 gp',
    ['Pike | 5 gp | 2', '340 Gold |  | '],
  ],
  [
    'Item\tQty\tValue\nGold\t1\t50 gp\nSilver\t1\t\nPike\t2\t5 gp',
    ['Gold | 50 gp | 1', '1 Silver |  | ', 'Pike | 5 gp | 2'],
  ],
  ['Goods\tQty\tPrice\nGold\t2\t50 gp\nSilver\t3\t1 sp', ['Gold | 50 gp | 2', '3 Silver |  | ']],
  ['Item\tQty\nRope\t2\nTools\t\nLantern\t', ['Rope |  | 2', 'Tools |  | ', 'Lantern |  | ']],
  ['Item\tQty\tTotal value\nPike\t4\t100 gp\nRope\t2\t2 gp', ['Pike |  | 4', 'Rope |  | 2']],
  ['Item\tPrice\nPike\tgp 1,250.00\nRope\tsp 5', ['Pike | 1,250.00 gp | ', 'Rope | 5 sp | ']],
  ['Pike 5 gp\nSubtotal: 5 gp\nTotally real ruby 3 gp', ['Pike | 5 gp | ', 'Totally real ruby | 3 gp | ']],
  ['Total eclipse ring 50 gp\nTotal value 50 gp\nTotal 50 gp', ['Total eclipse ring | 50 gp | ']],
  ['Pike 5 gp\nTotal due 5 gp\nTotal silver 50\nTotal du butin : 5 gp', ['Pike | 5 gp | ']],
  ['Item\tSell (sp)\tBuy (gp)\tQty\nRope\t5\t1\tsold out', ['Rope | 1 gp | 0']],
  ['What we sell\tRetail price\nRope\t1 gp\nTent\t2 gp', ['Rope | 1 gp | ', 'Tent | 2 gp | ']],
  ['Item\tAvailability\tPrice\tQty\nRope\tcommon\t1 gp\t3', ['Rope | 1 gp | 3']],
  ['Item\tWe buy\tWe sell\tMax stock\tStock\nRope\t5 sp\t1 gp\t20\t12', ['Rope | 1 gp | 12']],
  ['Lamp: 5 gp (each), 4 in stock\nRope 1 gp', ['Lamp | 5 gp | 4', 'Rope | 1 gp | ']],
  ['Item\tPrice\nRope\t5 gp each (12 in stock)\nHorse\t75 gp*', ['Rope | 5 gp | 12', 'Horse | 75 gp | ']],
  ['Item\tOld price\tPrice\tStock\tSold\nRope\t2 gp\t1 gp\t12\t3', ['Rope | 1 gp | 12']],
  [
    'Item\tPrice (sp)\nAle\t½\nWine\t1½ gp\nRope ½ inch\t2',
    ['Ale | 0.5 sp | ', 'Wine | 1.5 gp | ', 'Rope ½ inch | 2 sp | '],
  ],
  [
    'Gems: 5 (50 gp each)\nJewelry: 3, 10 gp each\nGems: 2 rubies\n💰 450 gp\n💎 3 opals (9 gp each)\n---\n🧪 Antitoxin',
    ['Gems | 50 gp | 5', 'Jewelry | 10 gp | 3', 'rubies |  | 2', '450 gp |  | ', 'opals | 9 gp | 3', 'Antitoxin |  | '],
  ],
  [
    'Loot: 💰250 gp, 🗡️dagger ⚔️, 🛡️ shield 10 gp 🔥\n:moneybag: 9 gp\nBow 25 gp 👍🏽\n🎉🎉',
    ['250 gp |  | ', 'dagger |  | ', 'shield | 10 gp | ', '9 gp |  | ', 'Bow | 25 gp | '],
  ],
  [
    '3 poções de cura, 50 PO cada\n5 lâmpadas, 5 PP cada\n3 poções',
    ['poções de cura | 50 gp | 3', 'lâmpadas | 5 sp | 5', 'poções |  | 3'],
  ],
  ['3 poções\t50 PO\n2 poções raras\t90 PO', ['poções | 50 gp | 3', 'poções raras | 90 gp | 2']],
  ['Gems: 10 x 50 gp, 5 x 100 gp\nGems: 3x ruby (9 gp)', ['Gems | 50 gp | 10', 'Gems | 100 gp | 5', 'ruby | 9 gp | 3']],
  ['Elixir x2 (for Ana)\nGold 340\nSP 12', ['Elixir (for Ana) |  | 2', '340 Gold |  | ', '12 SP |  | ']],
  ['5 gems @ 100 gp each (500 gp)\nPearl 9 gp each [2]', ['gems | 100 gp | 5', 'Pearl | 9 gp | 2']],
  ['Cloak – 5 gp (only 1 left!)\nDagger – 2 gp each (in stock: 7)', ['Cloak | 5 gp | 1', 'Dagger | 2 gp | 7']],
  ['Είδος\tΤεμάχια\tΤιμή\nΣχοινί\t6\t1\nΣκηνή\t3\t2', ['Σχοινί |  | ', 'Σκηνή |  | ']],
  [
    "Mace, chain mail, priest's pack, 2 potions, incense (3 blocks, damp), rope, hempen, mirror 5 gp, rope, 50 ft, and a bell",
    [
      'Mace |  | ',
      'chain mail |  | ',
      "priest's pack |  | ",
      'potions |  | 2',
      'incense (3 blocks, damp) |  | ',
      'rope, hempen |  | ',
      'mirror | 5 gp | ',
      'rope, 50 ft |  | ',
      'a bell |  | ',
    ],
  ],
  [
    'Longsword\nBackpack: bedroll, mess kit, 10 torches, flint and steel and a bell\nRing, old, silver, from the crypt',
    [
      'Longsword |  | ',
      'bedroll |  | ',
      'mess kit |  | ',
      'torches |  | 10',
      'flint and steel |  | ',
      'a bell |  | ',
      'Ring, old, silver, from the crypt |  | ',
    ],
  ],
  ...[
    'Dagger, 1d4 piercing, finesse, light, thrown (range 20/60)',
    'Cloak of Elvenkind: advantage on stealth, hood up, grey, attuned',
    'Cloak: warm, grey, hooded, lined',
    'Potion of healing - heals 2d4+2, sweet, red liquid, small vial',
    'Map, old, torn, of the vale',
  ].map((line): [string, string[]] => [`Rope\n${line}`, ['Rope |  | ', `${line} |  | `]]),
])('%j as goods', (text, goods) => expect(paste(text)).toEqual(goods))

// The pieces repeated here look like what parts a line or belongs to a number: points, digits,
// coins before a comma or 'and'. A pattern that tries each way to split such a run takes very long
// on it, so a changed pattern can pass the table above and still hang here.
test.each(['.', ' .', '1', '1,000', '1 gp, ', '1 gp and '])(
  'a text that goes on with %j is one thing, and read at once',
  (sign) => {
    // repeat drops the fraction: '1 gp, ' has 6 characters, so 100,000 / 6 gives 16,666 repeats,
    // or 99,996 characters, and 100,000 with 'Map' and '!'. The '!' keeps the run from the end of
    // the line, where a pattern tied to that end could match at once.
    const text = `Map${sign.repeat(100_000 / sign.length)}!`
    // The line break behind 'Rope' makes this a list, which is read whatever the second line
    // holds. Lengths are compared instead of texts, so a failure doesn't print 100,000 characters;
    // the full length means that nothing was cut off or moved into the price.
    expect(pastedGoods(eventWith(`Rope\n${text}`))?.map(({ name }) => name.length)).toEqual([4, text.length])
  },
)

test('a party has so many coins, and a smith sells metal for as much', () => {
  const table = eventWith('Item\tValue\nSilver\t55\nCP\t210\nRuby\t50')
  const read = (form: object) => pastedGoods(table, form)?.map(({ name, price }) => `${name} | ${price}`)
  // The two calls differ only in whether the form has a notes key. With it, Silver 55 is a heap of
  // coins: the number moves before the name and the price stays empty. Without it, 55 is the price
  // of a thing called Silver. Ruby names no coin and reads the same both ways.
  expect(read({ notes: '' })).toEqual(['55 Silver | ', '210 CP | ', 'Ruby | 50'])
  expect(read({})).toEqual(['Silver | 55', 'CP | 210', 'Ruby | 50'])
})

test('columns without a field are left out with a word, and forms differ in what they have', () => {
  // The spy only records; the real toast.warning still runs. Calls pile up through the whole test,
  // so the expectations below depend on the order of the pastes.
  const warn = vi.spyOn(toast, 'warning')
  const table = eventWith('Item\tType\tCost\tDescription\nBell\tCurio\t2 gp\t"Tolls.\r\nOnce a day."\nRing\t\t1 gp\t')
  // Type goes to category and Description to notes, as the form has both keys. The line break
  // inside the quotes must not end the row, and plainText has made it a plain one by then. Ring's
  // empty cells come back as empty strings.
  expect(pastedGoods(table, { notes: '', category: '' })).toEqual([
    { name: 'Bell', category: 'Curio', price: '2 gp', quantity: '', notes: 'Tolls.\nOnce a day.' },
    { name: 'Ring', category: '', price: '1 gp', quantity: '', notes: '' },
  ])
  // PastedGoods has no field for a rarity, yet with a notes key nothing is lost: the cell goes
  // there behind its heading, above what the Notes column holds.
  const magic = eventWith('Item\tRarity\tNotes\nCloak\tRare\tGreen')
  expect(pastedGoods(magic, { notes: '' })).toEqual([
    { name: 'Cloak', price: '', quantity: '', notes: 'Rarity: Rare\nGreen' },
  ])
  // Has to stand before the next paste, which is the first to lose a column.
  expect(warn).not.toHaveBeenCalled()
  paste('Item\tRarity\nCloak\tRare')
  expect(warn).toHaveBeenCalledExactlyOnceWith('Some columns were left out: there is no field for Rarity.')
  // Without headings, a bare number could be a price or a count. Here, with a notes key, it is a
  // count; in the big table, where no form is passed, 'Rope' beside 2 has the price 2.
  // toMatchObject looks at quantity alone, so names and prices aren't checked.
  expect(pastedGoods(eventWith('Potion\t3\nRope\t1'), { notes: '' })).toMatchObject([
    { quantity: '3' },
    { quantity: '1' },
  ])
  // No heading names the lost column, so the message quotes a cell. Cloak's is empty, which leaves
  // Ring's, and the comma in that doesn't make two columns of it.
  paste('Cloak\t\t2\nRing\tRed, with a crack\t1')
  expect(warn).toHaveBeenLastCalledWith('Some columns were left out: there is no field for Red, with a crack.')
  // Weight and Notes are fields that a form may have, but paste passes none, so both are lost and
  // share one message.
  paste('Item\tWeight\tQty\tNotes\nRope\t5 kg\t2\tFrayed')
  expect(warn).toHaveBeenCalledWith('Some columns were left out: there is no field for Weight and Notes.')
})

test('columns of numbers, what weapons do, and a first line taken as headings are left out with a word, too', () => {
  // The spy may still hold calls of the test before, and the last expectation compares the whole
  // list of messages, so they are cleared first.
  const warn = vi.spyOn(toast, 'warning').mockClear()
  expect(paste('Rope\t1 gp\t3\t40')).toEqual(['Rope | 1 gp | 3'])
  // One line with something for the notes is enough: goodsOfList names the field 'notes' once for
  // the whole list and deletes it from the goods. 'Rope: worn: 1 gp' parts only at its last colon,
  // so the first stays in the name.
  expect(paste('Longsword 1d8 slashing 15 gp\nRope: worn: 1 gp')).toEqual([
    'Longsword | 15 gp | ',
    'Rope: worn | 1 gp | ',
  ])
  // Crown and priceless are read as headings, so no good is made of them. Below such a heading, 1
  // and 2 are neither price nor count and go with the column. 'Sold to Bo' has a single cell and
  // is still a thing.
  expect(paste('Crown\tpriceless\nRope\t1\nTent\t2\nSold to Bo')).toEqual([
    'Rope |  | ',
    'Tent |  | ',
    'Sold to Bo |  | ',
  ])
  // Each call has one argument, so flat gives the plain messages in order, and a further warning
  // would fail this. The third paste makes the last two: pastedGoods tells of lost columns before
  // guessed headings.
  expect(warn.mock.calls.flat()).toEqual([
    'Some columns were left out: there is no field for 40.',
    'Some columns were left out: there is no field for notes.',
    'Some columns were left out: there is no field for priceless.',
    'The first line was taken as headings: Crown and priceless.',
  ])
})

test('a count that is no mere number becomes no other one without a word', () => {
  const counts = ['0', '12 left', '20 (silvered)', '50 ft', '4 vials', '']
  // Letters tell the things apart, since a digit in a name might be read as a count itself. There
  // is one for each of the six counts; for a seventh, charAt would give an empty string.
  const table = ['Item\tQty\tValue', ...counts.map((count, at) => `Thing ${'ABCDEF'.charAt(at)}\t${count}\t1`)].join(
    '\n',
  )
  // The quantity is text in what pastedGoods gives and a number behind readPasted, so a count
  // could go wrong in either step and both run here.
  const read = pastedGoods(eventWith(table), { notes: '' })?.map((good) => readPasted(good))
  // '12 left' gives 12 and '4 vials' gives 4, and both keep their words in the notes. '50 ft' is a
  // length, so the quantity falls back to 1, not 50, and the notes keep what was written. An empty
  // cell is 1, too, but a plain 0 must stay 0: a fallback for falsy values would break the first
  // row.
  expect(read?.map(({ quantity, notes }) => [quantity, notes])).toEqual([
    [0, ''],
    [12, '12 left'],
    [20, '20 (silvered)'],
    [1, '50 ft'],
    [4, '4 vials'],
    [1, ''],
  ])
})

test('a name that is too long is whole in the notes', () => {
  // 7 + 20 × 13 + 11 makes 278 characters. readPasted is called directly, since pastedGoods would
  // first put the name to namesDebt, which can drop a good, and this one speaks of a debt.
  const name = `Letter ${'about a debt '.repeat(20)}and an heir`
  expect(readPasted({ name, price: '', quantity: '' }).notes).toBe(name)
})

test('typed notes stay with their thing, wherever it stands in what is pasted', () => {
  // pastedGoods looks for the good whose name is exactly the typed 'Rope' and finds the second, so
  // 'Wet' goes there. If none matched, the notes would go to the first good, here Sword, unless
  // that had notes of its own or the form's thing stays to be added.
  const read = pastedGoods(eventWith('Sword 15 gp\nRope 1 gp'), { name: 'Rope', notes: 'Wet' })
  expect(read?.map(({ notes = '' }) => notes)).toEqual(['', 'Wet'])
})

test('a weight that isn’t in pounds is kept in the notes', () => {
  // The form needs both keys: weight, so that the column has a field, and notes, so that a weight
  // in another unit has somewhere to go. unitCopper is the price of one in copper.
  const read = (table: string) =>
    pastedGoods(eventWith(table), { notes: '', weight: '' })
      ?.map((good) => readPasted(good))
      .map(({ weight, notes, unitCopper }) => [weight, notes, unitCopper])
  // The unit stands only in the heading and is put behind the cell's figure, as 0.5 alone would
  // not tell it. The weight stays 0 and isn't converted. A dash is no weight and leaves no note. 2
  // gp are 200 copper, at 100 each.
  expect(read('Name;Weight (kg);Price\nDagger;0.5;2 gp\nRing;—;1 gp')).toEqual([
    [0, '0.5 kg', 200],
    [0, '', 100],
  ])
  // Of two weights, none is lost.
  expect(pastedGoods(eventWith('Mail, 55 lb (25 kg)\nRope, 10 lb (5 kg)'))?.map(({ name }) => name)).toEqual([
    'Mail, 55 lb (25 kg)',
    'Rope, 10 lb (5 kg)',
  ])
  // Here the cells have their own units. '0,5 kg' is kept as written, comma included, while '5
  // Pfund' counts as pounds, so 5 goes into the weight and the notes stay empty. In '1.500 GM' the
  // point parts thousands: 1,500 × 100 makes 150,000 copper, not 150.
  expect(read('Name;Gewicht;Preis\nDolch;0,5 kg;2 GM\nSeil;5 Pfund;1 GM\nRing;—;1.500 GM')).toEqual([
    [0, '0,5 kg', 200],
    [5, '', 100],
    [0, '', 150_000],
  ])
})
