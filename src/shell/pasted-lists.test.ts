/*
 * Checks how pasted lists are read, by writing one table of goods in many forms and comparing what
 * comes back with that table. A seeded generator picks the forms, each list goes to pastedGoods
 * inside a fake paste event, and readPasted turns the result into names, quantities and copper.
 * The last test makes up its own odd lists instead, and asks only that no number or word is
 * missing from both the goods and the warnings. The pasted text goes along with the main
 * comparisons as their message, so a failure shows the list that caused it.
 */
import type { ClipboardEvent } from 'react'
import { expect, test, vi } from 'vitest'
import { seededRandom } from '#model/rules/names/seeded-random.ts'
import { toast } from '#platform/toasts.ts'
import { pastedGoods } from './pasted-goods.ts'
import { readPasted } from './read-pasted.ts'

/** Name, count, copper, pounds and notes. */
const goods =
  `Rope|3|200|10|Frayed/Potion of healing|2|5000|0.5|Red, sweet/10-foot pole|7|5|7|Ash/Plate armor|5|150000|65|Heavy
/Lantern, hooded|6|500|2|Burns oil/Gold ring|9|2500|0.1|Cracked/Longsword +1|8|30000|3|Glows/Arrow|20|5|0.05|Barbed
/Healer’s kit|4|500|3|Ten uses/Sack (empty)|11|1|0.5|Patched/Xylophone|1|250|4|Brittle/Mug|12|2|1|Pewter`
    .split(/\n?\//)
    .map((good) => good.split('|'))

// How people write a Name, Count, Price, Weight and Text; # is the place in the list.
const marks = ['', '- ', '• ', '•\t', '#. ', '#)\t', '#．', '・', '[ ] ', '[19:04, 12/3/2026] Dana: ']
/**
 * In these patterns the capitals N, C, P, W and T and the sign # are places to fill, and the rest
 * is text. A price or weight brings its own separator, so it can be put behind any count: "Cx N"
 * and " – P" give "3x Rope – 2 gp".
 */
const counts = 'Cx N|C x N|xC N|(C) N|C N|C pcs. N|N xC|N (xC)|N, Cx|N [C pcs]'.split('|')
const prices = ' – P| - P each|: P| (P)| [P each]| @ P|.....P| . . . P| P| P apiece|, P| = P| -> P| at P'.split('|')
const weights = ['', ', W', ' (W)', ' W', ' - W']
/**
 * The first six have no W. The first test takes just those with slice(0, 6), because it fills no
 * weights, so a pattern with a weight belongs behind them.
 */
const others = [
  'P N',
  'P - N',
  'C × P N',
  'N – P (C in stock)',
  'N: P, C left',
  'N P, qty: C',
  'N P 1d8 slashing W Light',
  'N 1d8 Slashing Sap W P',
  'N, P xC, W',
  'N, P, (xC)',
  'N, W (xC) – P',
]
/**
 * One letter for each column: "CNP" with ";" between becomes "3;Rope;2 gp".
 */
const columns = ['NP', 'PN', 'CNP', 'NCP', 'PCN', 'NPCW', 'WCPN', 'CWNP', 'NPT', 'CNPT', 'PNWCT']
test('each line of a list may be written in its own way', () => {
  const random = seededRandom(7)
  const pick = <T>(from: readonly T[]) => from[Math.floor(random() * from.length)] as T
  for (let round = 0; round < 2000; round++) {
    const mark = pick(marks)
    const some = goods.filter(() => random() < 0.6)
    // Each line draws its own pattern here, while the mark before it is the same for the whole
    // list.
    const lines = some.map(([N = '', C = '', copper], at) => {
      const line = pick([
        pick(counts) + pick(prices),
        'N' + pick(prices),
        pick(counts),
        'N',
        'N, #',
        pick(others.slice(0, 6)),
      ])
      // All places are filled in a single pass, so the capital P in "Potion of healing" is not
      // taken for a price once the name is in.
      const cells: Partial<Record<string, string>> = { N, C, P: `${Number(copper) / 100} gp`, '#': `${at + 1}` }
      return {
        text: (mark + line).replaceAll(/[NCP#]/g, (letter) => cells[letter] ?? ''),
        // It may be a count, a size or a page.
        good: [
          line === 'N, #' ? `${N}, ${at + 1}` : N,
          line.includes('C') ? Number(C) : 1,
          line.includes('P') ? Number(copper) : 0,
        ],
      }
    })
    const text = ['Chalk', ...lines.map((line) => line.text)].join('\n')
    if (lines.length === 0) continue
    // pastedGoods gets nothing but these two members; anything else it read from the event would
    // be undefined here.
    const event = { clipboardData: { getData: () => text }, preventDefault: () => {} } as unknown as ClipboardEvent
    const read = pastedGoods(event)?.map((good) => readPasted(good))
    expect(
      read?.map((good) => [good.name, good.quantity, good.unitCopper]),
      text,
    ).toEqual([['Chalk', 1, 0], ...lines.map(({ good }) => good)])
  }
})

/** Copper, silver and gold as lists in six languages have them. */
const coins = [
  'cp|sp|gp',
  'copper|silver|gold',
  'KM|SM|GM',
  'Kupferstücke|Silberstücke|Goldstücke',
  'Kupfer|Silber|Gold',
  'pc|pa|po',
  'pièces de cuivre|pièces d’argent|pièces d’or',
  'monedas de cobre|monedas de plata|monedas de oro',
  'peças de cobre|peças de prata|peças de ouro',
  'sm|ss|sz',
  'sztuk miedzi|sztuk srebra|sztuk złota',
  'мм|см|зм',
  'md|st|zl',
].map((names) => names.split('|'))
const headings = { N: 'Item', C: 'Qty', P: 'Price', W: 'Weight', T: 'Notes' }
/**
 * The keys say which fields the form has. Their presence counts in what is expected below, not
 * their empty values.
 */
const forms = [{}, { notes: '' }, { notes: '', category: '' }, { notes: '', weight: '' }]

test('goods are read alike in whatever way people write them', () => {
  const random = seededRandom(7)
  const pick = <T>(from: readonly T[]) => from[Math.floor(random() * from.length)] as T
  for (let round = 0; round < 3000; round++) {
    // An empty sign means lines in free form, any other one a table with that sign between its
    // cells. The order of the draws matters: one more pick shifts all that follow it.
    const [form, sign, point, hasHead] = [
      pick(forms),
      pick(['', '\t', ' | ', ';', ',']),
      pick(['.', ',']),
      pick([0, 1]),
    ]
    const offer = pick(['N', pick(counts)]) + pick(prices) + pick(weights)
    // The offer stands there twice to be drawn half the time. One pattern then serves all goods of
    // the round.
    const sold = pick([offer, offer, 'N' + pick(weights) + pick(prices), pick(others)])
    const line = sign ? pick(columns).split('').join(sign) : pick(marks) + pick([sold, pick(counts)])
    const written = (cells: Partial<Record<string, string>>) =>
      line.replaceAll(/[NCPWT#]/g, (letter) => {
        const cell = cells[letter] ?? ''
        // A cell that holds the separator is quoted, as "Lantern, hooded" is between commas. Every
        // text includes the empty one, so without the first check each cell of a free line would
        // be quoted too.
        return sign && cell.includes(sign) ? `"${cell}"` : cell
      })
    const lines = goods.map(([N, C, copper, pounds, T], at) => {
      // Only a point before a digit is changed: "0.5 lb." becomes "0,5 lb." and keeps its last
      // point.
      const [P, W] = [`${Number(copper) / 100} gp`, `${pounds} lb.`].map((text) => text.replace(/\.(?=\d)/, point))
      return written({ N, C, P, W, T, '#': `${at + 1}` })
    })
    // The headings go through the same pattern as the goods, so they stand in the same order of
    // columns.
    if (sign && hasHead) lines.unshift(written(headings))
    const total = sign ? written({ N: 'Total', P: '99 gp' }) : 'Total: 99 gp'
    // A title and a total each come in about half of the rounds. Neither is among the expected
    // goods, so reading one as a thing fails the test.
    const text = [...pick([[], ['Dana’s wares', '']]), ...lines, ...pick([[], ['', total]])].join('\n')
    const event = { clipboardData: { getData: () => text }, preventDefault: () => {} } as unknown as ClipboardEvent
    // A weight without a field of its own stands among them.
    const withoutWeight = (notes: string) =>
      notes.split('\n').filter((line) => !/^(?:Weight: )?[\d.,]+ lb\.?$/.test(line))
    const read = pastedGoods(event, form)
      ?.map((good) => readPasted(good))
      .map((good) => ({ ...good, notes: withoutWeight(good.notes).join('\n') }))
    // A quantity or price that the pattern leaves out is expected as 1 or 0. Notes come from the T
    // column or from the facts of a weapon: "1d8 slashing W Light" should leave "1d8 slashing
    // Light", as the weight is taken out.
    const expected = goods.map(([name, count, copper, pounds, notes]) => ({
      name,
      quantity: line.includes('C') ? Number(count) : 1,
      unitCopper: line.includes('P') ? Number(copper) : 0,
      notes:
        'notes' in form
          ? (/1d8.*Light|1d8 \w+ Sap/.exec(line)?.[0].replace(' W', '') ?? (line.includes('T') ? notes : ''))
          : '',
      ...(line.includes('W') && 'weight' in form && { weight: Number(pounds) }),
    }))
    expect(read, text).toEqual(expected)
  }
})

test('prices are read in eight languages, whatever is told behind them, and out of tables that lost their columns', () => {
  const random = seededRandom(7)
  const pick = <T>(from: readonly T[]) => from[Math.floor(random() * from.length)] as T
  for (let round = 0; round < 1500; round++) {
    const [names, between] = [pick(coins), pick([' ', ', '])]
    // Splits copper into coins, leaves out those with none and puts gold first: 250 gives 0, 5 and
    // 2, and so "2 gp 5 sp".
    const priceOf = (copper: number) =>
      [copper % 10, Math.floor(copper / 10) % 10, Math.floor(copper / 100)]
        .flatMap((count, at) => (count > 0 ? `${count} ${names[at]}` : []))
        .reverse()
        .join(between)
    const sold = goods.map(([name = '', , copper]) => ({ name, price: priceOf(Number(copper)) }))
    // The remark is what stands behind the price, and the text beside it is how the name should
    // then end: "Rope – 2 gp, used" is expected as "Rope (used)".
    const [sign, remark, told] = [
      pick([' – ', ': ', ' ..... ', ' (', '\t']),
      ...pick([
        ['', ''],
        [' (sold out)', ' (sold out)'],
        [', used', ' (used)'],
        ['/Nacht', ' (Nacht)'],
        [' la nuit', ' (la nuit)'],
      ] as const),
    ]
    const lines = sold.map(({ name, price }) => `${name}${sign}${price}${sign === ' (' ? ')' : ''}`)
    // Three layouts: a line for each thing, name and price on lines in turn, or all names and then
    // all prices under their headings. Only the first can carry a remark, and not after a tab.
    const [text, isTold] = pick([
      [lines.map((line) => line + (sign === '\t' ? '' : remark)), sign !== '\t'],
      [sold.flatMap(({ name, price }) => [name, price]), false],
      [['Item', ...sold.map(({ name }) => name), 'Cost', ...sold.map(({ price }) => price)], false],
    ] as const)
    const event = {
      clipboardData: { getData: () => text.join('\n') },
      preventDefault: () => {},
    } as unknown as ClipboardEvent
    const read = pastedGoods(event)?.map((good) => readPasted(good))
    expect(
      read?.map(({ name, unitCopper }) => [name, unitCopper]),
      text.join('\n'),
    ).toEqual(goods.map(([name = '', , copper]) => [name + (isTold ? told : ''), Number(copper)]))
  }
})

const spreadsheets = [
  ['Item', 'Qty', 'Price', 'Total', 'gp', 'gold'],
  ['Artikel', 'Anzahl', 'Preis', 'Gesamtwert', 'GM', 'Goldstücke'],
  ['Objet', 'Quantité', 'Prix', 'Total général', 'po', 'pièces d’or'],
  ['Objeto', 'Cantidad', 'Precio', 'Total', 'po', 'monedas de oro'],
  ['Przedmiot', 'Ilość', 'Cena', 'Razem', 'sz', 'sztuk złota'],
  ['Artigo', 'Quantidade', 'Preço', 'Valor total', 'PO', 'peças de ouro'],
] as const

test('spreadsheets are read with the numbers of their language, saved or copied out of a block of code', () => {
  const random = seededRandom(7)
  const pick = <T>(from: readonly T[]) => from[Math.floor(random() * from.length)] as T
  for (let round = 0; round < 1500; round++) {
    const [item, quantity, price, total, ...coinNames] = pick(spreadsheets)
    const coin = pick(coinNames)
    const [sign, isInHeading, isFixed, order] = [
      pick(['\t', ';', ',', '  ']),
      pick([false, true]),
      pick([false, true]),
      pick([
        [0, 1, 2],
        [0, 2, 1],
        [1, 0, 2],
      ]),
    ]
    // Numbers are written the English way for the English row and the German way for the others:
    // 150000 copper is "1,500" or "1.500". The coin stands either in the heading or behind each
    // number.
    const priceOf = (copper: number) => {
      const number = (copper / 100).toLocaleString(item === 'Item' ? 'en' : 'de', {
        minimumFractionDigits: isFixed ? 2 : 0,
      })
      return isInHeading ? number : `${number} ${coin}`
    }
    const rows = [
      [item, quantity, isInHeading ? pick([`${price} (${coin})`, `${price} in ${coin}`]) : price],
      ...goods.map(([name = '', count = '', copper]) => [name, count, priceOf(Number(copper))]),
      ...pick([[], [[total, '', priceOf(123_400)]]]),
    ].map((row) => order.map((at) => row[at] ?? ''))
    // Two spaces stand for columns that are lined up, so cells are padded rather than quoted. With
    // commas, "1,500 gp" needs its quotes to stay one cell.
    const cellOf = (cell: string) => (sign === '  ' ? cell.padEnd(24) : cell.includes(sign) ? `"${cell}"` : cell)
    const text = rows.map((row) => row.map(cellOf).join(sign)).join('\n')
    const event = { clipboardData: { getData: () => text }, preventDefault: () => {} } as unknown as ClipboardEvent
    const read = pastedGoods(event)?.map((good) => readPasted(good))
    expect(
      read?.map((good) => [good.name, good.quantity, good.unitCopper]),
      text,
    ).toEqual(goods.map(([name, count, copper]) => [name, Number(count), Number(copper)]))
  }
})

/**
 * Here # becomes a number and @ a word, both new each time.
 */
const oddFacts =
  '# gp|# gp|#|x#|# lb.|(#)|# of # pages|# gp each|#% off|# charges|(# gp, @)|was # gp|# left|@|for @|at # gp|1d# slashing|worth # gp|(@)|per @|(DC #)|"@"|[@]'.split(
    '|',
  )
const oddNames = ['@', '@ @', '@ of @', '@, @', '@ (@)', '@s']
const oddLines = '@ paid # gp|(@)|@ #|@: # gp, # @|We found # gp, @ and # @|@ has # @, @ #|@?|# on hand|Buy # gp'.split(
  '|',
)

test('nothing of a list vanishes without a word, however odd it is', () => {
  const warn = vi.spyOn(toast, 'warning')
  const random = seededRandom(7)
  const pick = <T>(from: readonly T[]) => from[Math.floor(random() * from.length)] as T
  for (let round = 0; round < 5000; round++) {
    // Each number and each word stands there once.
    let last = 100
    // Counting starts at 101, so each number has three digits, as the search below expects. Words
    // spell such a number: 101 becomes "Qerarer".
    const written = (pattern: string) =>
      pattern.replaceAll(/[#@]/g, (sign) => {
        last += 1
        return sign === '#'
          ? `${last}`
          : `Q${`${last}`.replaceAll(/\d/g, (digit) => `${'aeioubdfgk'.charAt(Number(digit))}r`)}`
      })
    const mark = pick(['', '- ', '> '])
    const sign = pick([' ', ', ', ' - ', ': ', ' | ', '\t', '; ', ' / ', '  ', ',', '\n'])
    const before = pick([0, 0, 1])
    // The first of these facts may go before the name, the others follow it. A ragged list gives
    // some of its lines one fact more.
    const facts = Array.from({ length: before + pick([0, 1, 2]) }, () => pick(oddFacts))
    const isRagged = random() < 0.3
    const lines = Array.from({ length: pick([1, 2, 3, 5]) }, () =>
      facts
        .toSpliced(before, 0, pick(oddNames))
        .concat(isRagged && random() < 0.5 ? pick(oddFacts) : [])
        .map(written)
        .join(sign),
    )
    lines.splice(Math.floor(random() * (lines.length + 1)), 0, ...pick([[], [], [written(pick(oddLines))]]))
    const text = lines.map((line) => mark + line).join('\n')
    const event = { clipboardData: { getData: () => text }, preventDefault: () => {} } as unknown as ClipboardEvent
    // Numbers start again in each round, so a warning left from an earlier one could hide a loss
    // in this one.
    warn.mockClear()
    const goods = pastedGoods(event, { notes: '', weight: '' })
    // Where pastedGoods returns nothing, the text itself counts as the result, and so nothing is
    // lost.
    const result = JSON.stringify([goods ?? text, warn.mock.calls])
    const lost = (text.match(/\d{3}|Q\w+?(?=s?\b)/g) ?? []).filter((part) => !result.includes(part))
    expect(lost, `${text}\n→ ${result}`).toEqual([])
  }
  warn.mockRestore()
})
