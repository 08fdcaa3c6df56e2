/*
 * Tables of text and result check how typed or pasted money is read, and how coin names from other
 * languages become `gp`, `sp` and the like. Accepted amounts are compared as whole copper,
 * doubtful ones by their full question, and refused ones only by how their sentence begins. The
 * last table calls `withEnglishCoins` directly, which `readMoney` reaches only when a text with
 * letters can't be read as it stands.
 */
import { describe, expect, test } from 'vitest'
import { maxCopper } from './coins.ts'
import { formatCopper, formatGoldDecimal } from './money-text.ts'
import { readCoinCount, readMoney, withEnglishCoins } from './read-money.ts'

describe('money as people write it', () => {
  // A reading that would leave part of a copper drops out: "1.250 sp" is 12,500, since 1.25 silver
  // would be 12.5 copper. A leading nought rules out thousands, so "0.250" gold is 25. In "2,5k
  // gp" the 5 is filled up to 500, which makes 2500 gold.
  test.each([
    ['1,250', 125_000],
    ['1,25,000 gp, 5 sp', 12_500_050],
    ['1 250', 125_000],
    ['1\u202F250 gp', 125_000],
    ["1'250", 125_000],
    ['1’250.50', 125_050],
    ['1.250,50 gp', 125_050],
    ['1.250.000 cp', 1_250_000],
    ['1.250 sp', 12_500],
    ['2.5', 250],
    ['2,5', 250],
    ['12,50', 1250],
    ['0.250', 25],
    ['.5 gp', 50],
    ['１２ gp', 1200],
    ['2.5 gp', 250],
    ['2gp5sp', 250],
    ['2k', 200_000],
    ['2,5k gp', 250_000],
    ['2gp.5sp', 250],
    ['20 gold pieces. ', 2000],
    ['2 gp,5 sp', 250],
    ['2\u00A0GP, 5\u00A0sp', 250],
    ['1,000 gp, 3 cp', 100_003],
    ['5g 3s', 530],
    ['5 gp and 3 sp', 530],
    ['2 gold; 5 silver', 250],
    ['2 gp, 4 sp, and 3 cp', 243],
    ['2 gp + 4 sp & 1 sp plus 3 cp', 253],
    ['1,250 Gold', 125_000],
    ['3 gold pieces, 1 silver piece', 310],
    ['2 golds, 7 silvers and 3 coppers', 273],
    ['  2 pp 1 ep ', 2050],
    ['1.234 GM 7 SM', 123_470],
    ['3 po 5 pa', 350],
    ['5 pa', 50],
    ['50 Goldmünzen', 5000],
    ['1 500 zł', 150_000],
    ['2 sz 5 sm', 205],
    ['2 gm 5 sm', 250],
    ['5 SM', 50],
    ['Five gold and two silver', 520],
    ['Two hundred and fifty-five gold, sixteen silver.', 25_660],
    ['a thousand two hundred gold', 120_000],
  ])('"%s" gold is %i cp', (text, copper) => expect(readMoney(text, 'gp')).toEqual({ copper }))

  // Both readings of "1.250 gp" are whole copper, 125,000 and 125, so neither may win silently. "5
  // sm" is 50 or 5 by the book it comes from. The last row is one gold piece above the default
  // limit.
  test.each([
    ['1.250 gp', '1.250 gp can mean 1,250 gp or 1 gp, 2 sp, 5 cp: write which.'],
    ['10.000', '10.000 can mean 10,000 gp or 10 gp: write which.'],
    ['5 sm', '5 sm can mean 5 sp or 5 cp: write which.'],
    ['3 mo 5 mp', '3 mo 5 mp can mean 53 gp or 3 gp, 5 sp: write which.'],
    ['10000000001 gp', 'Enter at most 10,000,000,000 gp.'],
  ])('"%s" is asked about', (text, fault) => expect(readMoney(text, 'gp')).toEqual({ fault }))

  // The parts found must make up the whole text: "1 gp 5" leaves a 5 without a coin, and "two
  // fifty gold" becomes "two 50 gold" with a word left over. "2.5555 gp" would be 255.55 copper.
  test.each([
    '',
    ' ',
    'gp',
    '.',
    '-1 gp',
    '1 gp 5',
    '1 gpx',
    '3kp',
    '2kg',
    '1,00,0',
    '1,250,5',
    '2.5555 gp',
    '5 12 gp',
    '1e3',
    'ten gp',
    'two fifty gold',
    'five hundred two hundred gold',
  ])('"%s" is refused', (text) => expect(readMoney(text, 'gp').fault).toMatch(/^Enter a valid amount/))

  test('a bare number counts the coins of its field', () => {
    expect(readMoney('1,250', 'cp')).toEqual({ copper: 1250 })
    // Half a copper can't be paid, so the same "2,5" that is 250 in a field for gold has no
    // reading here.
    expect(readMoney('2,5', 'cp').fault).toMatch(/^Enter a valid amount/)
    expect(readMoney('2.5 gp', 'cp')).toEqual({ copper: 250 })
  })

  test('every sum that we show is read as that sum', () => {
    // Roughly tripling steps (1, 10, 37, 118) reach the limit in few rounds, with changing last
    // digits.
    for (let copper = 1; copper <= maxCopper; copper = copper * 3 + 7)
      expect([readMoney(formatCopper(copper), 'cp'), readMoney(formatGoldDecimal(copper), 'gp')]).toEqual([
        { copper },
        { copper },
      ])
  })

  // "1.250" needs no question here, because a count has no fraction. "5 sp" names another coin
  // than the field, "1 gp 5 sp" has a second part, and "-5" is below the default minimum of 0.
  test.each([
    ['1,250', 1250],
    ['1.250', 1250],
    ['1\u00A0250', 1250],
    ['150 gp', 150],
    ['1.5', undefined],
    ['12,50', undefined],
    ['5 sp', undefined],
    ['1 gp 5 sp', undefined],
    ['-5', undefined],
    ['', undefined],
  ])('"%s" in a field for gold is %s coins', (text, count) => expect(readCoinCount(text, 'gp')).toBe(count))
})

// Rows that stay as they are matter as much as those that change: "3 mo" after "Age:" are months,
// and "4 sm" is copper only beside a Polish word such as "Piwo". "pp" turns to silver next to "pc"
// or "po", but stays platinum beside "pa". In "+1 500 po" the plus keeps the 1 out of the price.
test.each([
  ['Tocha 1 pc, óleo 5 pp, corda 1 po, coroa 2 pl', 'Tocha 1 cp, óleo 5 sp, corda 1 gp, coroa 2 pp'],
  ['PC: 10\nPP: 25\nPE 0\nPO 30', 'cp: 10\nsp: 25\nep 0\ngp 30'],
  ['55 GM, 12 SM, KM: 4; 30 km', '55 gp, 12 sp, cp: 4; 30 km'],
  ['1 pa, 2 po, 3 pp', '1 sp, 2 gp, 3 pp'],
  ['Cerveza 4 pc, cena 3 pp', 'Cerveza 4 cp, cena 3 sp'],
  ['2 pc of chalk, 3 gp; crown 5 pp', '2 pc of chalk, 3 gp; crown 5 pp'],
  ['Lina 1 sz, kolacja 3 ss, piwo 4 sm, korona 2 sp', 'Lina 1 gp, kolacja 3 sp, piwo 4 cp, korona 2 pp'],
  ['Corda 1 mo, cena 3 ma, torcia 1 mr', 'Corda 1 gp, cena 3 sp, torcia 1 cp'],
  ['Зеркало 10 см – 5 зм, нож 2 зм 5 см, ужин 3 см', 'Зеркало 10 см – 5 gp, нож 2 gp 5 sp, ужин 3 sp'],
  ['Potion, level 1 500 gp; two gold pieces', 'Potion, level 1 500 gp; 2 gold pieces'],
  ['Age: 3 mo', 'Age: 3 mo'],
  ['Rent for 6 mo, 5 gp', 'Rent for 6 mo, 5 gp'],
  ['Lodging for 1 mo, 20 sp; ale, 4 cp', 'Lodging for 1 mo, 20 sp; ale, 4 cp'],
  ['GP 3, PP 5; espada, 15 po', 'GP 3, pp 5; espada, 15 gp'],
  ['1.500 Goldmünzen, drei Silberstücke und 5 Kupfer', '1500 gp, 3 sp 5 cp'],
  ['Goldmünzen: 50; 2 Silber Ringe, Schwert aus Silber 20 GM', 'gp: 50; 2 Silber Ringe, Schwert aus Silber 20 gp'],
  ['10 pièces d’or, dos monedas de plata, uma moeda de cobre', '10 gp, 2 sp, 1 cp'],
  ['15 sztuk złota i 5 srebrnych monet', '15 gp 5 sp'],
  ['Piwo 4 sm', 'Piwo 4 cp'],
  ['Öl 4 sm', 'Öl 4 sm'],
  ['Harnisch 1.500,50 GM, Schild 10 GM, 1.500 m Seil', 'Harnisch 1500,50 gp, Schild 10 gp, 1.500 m Seil'],
  ['Armure 1 500 po, anneau +1 500 po', 'Armure 1500 gp, anneau +1 500 gp'],
])('the coins of “%s” are ours in “%s”', (text, ours) => expect(withEnglishCoins(text)).toBe(ours))
