import { numberInWords, withOurCoins } from '../../base/money/read-money.ts'
import { equipmentParts } from './equipment-parts.ts'
import { fightColumns } from './fight-columns.ts'
import { sumNamed } from './names-money.ts'

/** A hoard begins with its coins: "1,200 gp" is no "1" for 200 gp. */
export const isSum = (line: string) => sumNamed(line) !== undefined

/** The line that adds up others: "Weapons subtotal", "Total party loot", "Zwischensumme", "Razem"; but no "Total eclipse ring". */
export const sumLine =
  /^(?:grand |sub-?|sous-)?total\b(?! (?:control|darkness|eclipse|protection|recall)\b)|^\D*\b(?:sub-?)?total[ei]?\W*$|^(?:sum|summe|suma|somme)\b|^zwischensumme|^carried (?:over|forward)\b|^Σ$|^(?:wartość )?(?:summa|(?:ins)?gesamt\p{L}*|zusammen|razem|łącznie)\W*$/iu
/** What stands alone above some of the rows, and would be a thing without a price. */
export const groupLine =
  /^(?:(?:adventuring )?gear|ammunition|(?:(?:light|medium|heavy) )?armou?r|art(?: objects)?|clothing|consumables|equipment|food|gems(?:tones)?|jewell?ery|magic(?:al)? items|misc(?:ellaneous)?|mundane items|other|potions|scrolls|supplies|tools|treasure|weapons)\W*$/i
/** The one above a table that lost its columns on the way, as out of a PDF, or above some of its rows. */
export const headLine =
  /^(?!.*\d)(?:(?:armou?r|gear|goods|items?|names?|weapons?)\s+(?:cost|price)\b|(?:simple|martial)\s+(?:melee|ranged)\s+weapons\b|#+\s)/i

// What the parts of a line are made of.
const times = String.raw`(?:[x×]|(?:qty|quantity|(?:in )?stock)\b[.:]*)`
const pieces = String.raw`(?:(?:[x×]|pcs\.?|pieces?|st(?:ü|ue)ck|stk\.?|szt(?:uk[ai]?|\.)?|un(?:id(?:ades?)?)?\.?|[개個个])(?![\p{L}\d]|\s+of\b))`
const metal = 'platinum|gold|electrum|silver|copper'
/** Of "3 poções", the "3 po" is no gold, and "5 lâmpadas" are no five liters. */
const wordEnd = String.raw`(?![\p{L}\d])`
const coin = String.raw`(?:[pgesc]p|[pgesk]m|p[oa]|(?:${metal})(?: (?:coin|piece)s?)?)${wordEnd}`
const price = String.raw`\d[\d.,'’]*\s*${coin}`
const amount = String.raw`${price}(?:[,\s]*(?:(?:and|&|\+)\s+)?${price})*`
const each = String.raw`(?:\s*(?:/\s*|(?:per|a|pro|par|por|la|das|za)\s+|l['’])?(?:each|ea|apiece|piece|pc|je|st(?:ü|ue)ck|chacune?|chaque|pi[eè]ce|pieza|unité|unidade?|cada(?: un[oa])?|c/u|każd[aey]|sztukę|szt)(?!\p{L})\.?)`
/** "50 ft of rope", "20 gp", "20 gold in the bank" count no things; "2 gold rings" do. */
const measure = String.raw`(?:(?:ft|feet|foot|inch\w*|fuß|k?m|cm|meters?|k?g|lbs?|pounds?|pfund|oz|ounces?|m?l|lit\w+|hours?|days?|weeks?|tage?|miles?|person|man|league|of)${wordEnd}|(?!(?:${metal})\s+(?!(?:coins?|pieces?|each|in|of|on|from|for|and|with)\b)\p{L})${coin}(?!['’-]))`
const inStock =
  '(?:in stock|left|available|remaining|vorrätig|auf lager|übrig|en stock|restante?s?|disponibles?|disponíveis)(?!\\p{L})'
/** What parts a thing from what is told about it: "Tent – 2 gp", "Tent (2 gp)", "Tent ..... 2 gp"; but no thousands. */
const sign = String.raw`(?:\s+[-–—|/~=][-–—|/~=> ]*|\s*(?:[:=@;([→…]|,(?!(?<=\d,)\d)|(?:\s?\.){2,}))`
/** Without a sign, a "Pouch of 20 gp" is a pouch. */
const noSign = String.raw`(?<!\d\s*${coin}(?:\s*[–—-]|\s+(?:and|&|\+))?|\dd\d+(?:\s?[x×*])?|\b(?:of|to|with|for|about|hold(?:s|ing)|contain(?:s|ing)|has|have|find|von|mit|für|über|etwa|enthält|de|avec|pour|contient|con|contiene|com|contém|zawiera))(?=\s)`

/** What leads on to a price. */
const worth = String.raw`(?:(?:[x×]|at|each|je|à|a|ca\.|circa|costs?|worth|value:?|valued at|valant|d['’]une valeur de|(?:im )?wert(?: von)?(?: je)?|(?:por|de|con|com|no) valor de|o wartości|wart[aey]?)\s+)?`

const part = (...patterns: string[]) => new RegExp(patterns.join(''), 'iu')
const countBefore = part(
  String.raw`^(?:[x×]\s*(\d+)\s+|[([][x×]?\s*(\d+)\s*${pieces}?[)\]]\s*|(\d+)(?:\s*${pieces}|[x×](?=\p{L}))\s*`,
  String.raw`|(\d+)\s+(?!${measure})(?=\p{L}|\d+-))`,
)
/** "Two silver rings", "drei Fackeln"; but a "ten foot pole" and a "two person tent" are one. */
const wordBefore = new RegExp(
  String.raw`^(\p{L}{3,8}) (?!${measure})(?:(?=[\p{Ll}\d][^,(]*s(?: (?:for|from|in|of|with|de) | ?\(|$))` +
    String.raw`|(?<=^(?:[Zz]wei|[Dd]rei|[Vv]ier|[Ff]ünf|[Ss]echs|[Ss]ieben|[Aa]cht|[Nn]eun|[Zz]ehn|[Dd]wie|[Tt]rzy|[Cc]ztery|[Pp]ięć) ))`,
  'u',
)
const countBehind = part(
  String.raw`(?:${sign}|\s)\s*(?:${times}\s*(\d+)|(?:only )?(\d+)\s*(?:${pieces}|(?:${pieces}\s*)?(?:${inStock})!?))[)\]]?$|(?<=\d ?${coin}${each}?[)\]]?)${sign}\s*(\d+)[)\]]?$`,
)
const countInBrackets = /\s*[([](\d+)[)\]]?$/
const weightBehind = part(String.raw`(?:${sign}|\s)\s*(\.?[\d¼½¾][\d.,/¼½¾]*\s*(?:lbs?|pounds?|kg|pfund)\b)\.?[)\]]?$`)
/** With dollars behind it where we printed the list. */
const priceBehind = part(
  // "5 sp – 1 gp" is no price.
  String.raw`(?:(?<!\d\s*${coin})${sign}|${noSign})\s*(?:(?:for|de)(?=.*${each})\s+|${worth})(${amount})`,
  String.raw`${each}?\s*[)\]]?(?:\(about [^()]*\))?[.—–-]?$`,
)
/** What inns and ferries charge for: "Bed 5 sp/night". */
const perUnit = part(
  String.raw`(?:${sign}|${noSign})\s*(${amount})\s*(?:/|per|a)\s*(night|day|week|month|mile|person|head|gallon|pint|mug|bottle|lb|pound)\b\.?[)\]]?$`,
)
/** What is told behind a price: "5 sp/Nacht", "10 gp (sold out)", "2 gp, frayed", "5 sp la nuit". */
const remark = part(
  String.raw`(?<=\p{L}.*)(?:${sign}|${noSign})\s*${worth}(${amount})[)\]]?\s*(?:[([](?!about |\d+[)\]])([^()[\]]+)|`,
  String.raw`(?:/|[,;:–—-]\s+|(?=(?:per|an?|pro|je|par|por|za|la|le|al?|à)\s))(?!${each}|.*${amount}|(?:and|und|et|y|e|i)\s)((?:\p{L}|-?\d+ ?[\p{L}%])[^()[\]]*))[)\]]?$`,
)
/** "3 potions @ 50 gp = 150 gp", "3 potions, 50 gp each (150 gp)": what all of them come to is no price of one. */
const sumBehind = part(
  String.raw`(?<=\p{L}.*)(?<!\d)(${amount}${each}?[)\]]?)\s*(?:=\s*${amount}|[([]\s*${amount}\s*(?:in )?total[)\]]|(?<=\b(?:each|ea\.?|apiece)[)\]]?\s*)[([]\s*${amount}\s*[)\]])$`,
)
/** "75 gp → 60 gp", or "75 gp 60 gp" where the first one was crossed out: the last one counts. */
const formerPrice = part(
  String.raw`(?:${sign}|\s)\s*(?:(${amount})\s*(?:→|[-=–]>|now\b)\s*(?=${amount})|(\d[\d.,'’]*\s*(${coin}))\s+(?=\d[\d.,'’]*\s*\3))`,
)
/** "50 gp gem", "15 gp - Longsword"; but "20 gp in a pouch" are coins. */
const priceBefore = part(
  String.raw`^[([]?(\d[\d.,'’]*\s*[pgesc]p)[)\]]?(?:\s*[-–—:=]\s*|\s+)(?!(?:and|each|for|from|in|of|on|per|to|with|worth|aus|für|im|mit|von|avec|dans|de|en|pour)\b)(?=[+\p{L}]|\d+-\p{L})`,
)
const hasPrice = part(String.raw`(?<!\d[.,'’]*)${price}`)
const betweenGoods = part(
  String.raw`(?<=\d ?${coin}${each}?[)\]]?)(?:\s*[,;|/]\s+(?:(?:and|und|et|y|e|i)\s+)?|\s+(?:and|und|et|y|e|i)\s+)(?!now\b|was\b|or\b|sells?\b|${price})`,
)
/** A hoard tells what kind of things follows: "Gems: 3 rubies"; of "Gems: 5 (50 gp each)", nothing else does. */
const kindOfTreasure =
  /^(art(?: objects?)?|coins?|gems?(?:tones?)?|jewell?e?ry|magic(?: items?)?|money|treasure):\s+(?:(\d+)(?=$|,\s|\s*(?:[@(]|[x×] ?\d|at\b|worth\b)))?/i
/** The columns of a book's weapons and armor, with the weight and the price that may stand behind them. */
const ofWeapons = part(
  String.raw`\s${fightColumns}(?!.*${price}.*${price})`,
  String.raw`(?:.*?(\s[\d.,/½¼]+ lbs?\b\.?))?(?:(?!${price}).)*(\s${amount})?$`,
)
/** "We found 12 gp" is no thing that is worth them. */
const finding = String.raw`(?:\p{L}+ )?(?:found|finds?|findet|trouv(?:ez|ons)|encontr(?:áis|amos)|znaleźli(?:śmy|ście)|znajdujecie)(?!\p{L}):?`
const findingBefore = part(String.raw`^${finding}\s+(?=\d)`)
/** "120 gp, 45 sp, 2 potions and a ring": what the party found may begin with its coins. No price has 45 sp beside gold. */
const coinsBefore = part(
  String.raw`^(?:(?:[^\d,:]*\b(?:loot|treasure|hoard|chest)\b[^\d,:]*(?::|\s[–—-])|[^\d,:]+:(?=\s*\d+ ?[gp]p(?:, \d{2,} ?[sc]p\b| \d{2,} ?[sc]p,(?!.*(?::|${price}))))|${finding})\s*)?`,
  String.raw`(?:(${amount})\s*(?:[,+&]|(?:and|und|et|y|e|i)(?=\s))\s*(?!${price}|${each})(?=[+\d]|\p{L}))?`,
)
/** "2 potions, a ring and 35 gp": or it ends with them. */
const coinsBehind = part(String.raw`(?<!\d ?${coin}),? (?:and|und|et|y|e|i|plus|\+) (${amount})$`)
/** "A cloak and 2 rings"; but "flint and steel" is one thing. */
const another = part(String.raw`\s+(?:and|und|et|y)\s+(?=(?:an?|eine?|une?|\d+)\s)`)
/** Commas part what lies beside coins, but not in brackets, nor before a price. */
const besideCoins = part(
  String.raw`(?:(?:,\s+|\s\+\s+)(?:(?:and|und|et|y|e|i)\s+)?|${another.source})(?!${worth}${price}|[^(]*\))`,
)
/** "Gold: 2,340", "SP - 118", "Silver 40": how many coins there are. */
const coinsTold = part(String.raw`^(${metal}|[pgesc]p)(?:\s*[:=–—-]\s*|\s+)(\d[\d.,'’]*)$`)
/** "Elixir x2 (for Ana)": what is told of things may stand behind their count. */
const countBeforeNote = /\s+([x×]\s?\d+)(\s+\([^()\d]+\))$/i
const eachInPrice = part(String.raw`@|\bat\b|à|${each}`)

/** "2x", "x 2", "2 pcs", "2": a count alone. */
export const count = part(String.raw`^${times}?\s*(\d+)\s*${pieces}?$`)
export const countWithSign = part(String.raw`^(?!\d+$)${times}?\s*\d+\s*${pieces}?$`)
/** All that a cell of numbers may hold: "3x", "1 gp 5 sp", "10 lb." */
export const figure = part(String.raw`^(?:${times}?\s*\d+\s*${pieces}?|${amount}|[\d.,/]+(?:\s*lbs?\.?)?)$`)

/** "Backpack: bedroll, mess kit, 10 torches, a bell": where or as what somebody carries them. */
const placeOfGoods =
  /^(?:[^:,]{0,20}\b)?(?:armou?r|bags?|backpack|belongings|belt|cart|carr(?:ied|ying)|chest|clothes|equipment|gear|goods|inventory|items|loot|other|packs?|pockets?|possessions|pouch|sack|saddlebags?|supplies|tools|treasure|weapons|wearing|worn)\s*:\s+/i
/**
 * Up to two commas may tell of one thing. So do more, where one of them leads on, or says what it is like or can do:
 * "Ring, old, silver, from the crypt", "Dagger, 1d4 piercing, finesse, light", "Cloak: warm, grey, hooded, 5 lb.".
 */
const toldOfThing = part(
  String.raw`^(?:${amount}|[\d.,]+ ?(?:lbs?|kg)\b|\d*d\d|[+-]\d|[ad]c \d|[^\p{L}]*$|`,
  String.raw`(?:advantage|but|disadvantage|for|found|from|gives?|grants?|has|heals?|in|is|looks?|made|makes?|needs?|of|on|once|proficien\w+|requires?|resistance|smells?|that|to|very|was|when|which|while|who|with|worth|you)\b|`,
  String.raw`(?:ammunition|attun\w+|black|blue|bludgeoning|broken|common|cursed|damaged|empty|equipped|finesse|full|green|heavy|legendary|light|loading|magic(?:al)?|martial|old|piercing|range|rare|reach|red|simple|slashing|special|thrown|two-handed|uncommon|unidentified|used|versatile|white|worn)(?: \(.*\))?$)`,
  String.raw`|:\s| [–—-] `,
)

/** The patterns take long on a text without an end. */
const longest = 1000

/** A line without one of its parts, and the figure in that. Of "Rope (50 ft, 1 gp)", the bracket stays closed. */
function apart(line: string, from: RegExp): [rest: string, figure: string] {
  const figures = from.exec(line)?.slice(1) ?? []
  return [
    line
      .replace(from, '')
      .replace(/[\s,;]+$/, '')
      .trim()
      .replace(/\([^()]+$/, '$&)'),
    figures.find(Boolean) ?? '',
  ]
}

interface Counted {
  name: string
  quantity: string
}

/** "3x Rope", "Rope (x3)", "two ropes". Books price "Arrows (20)" together. */
export function counted(written: string, isBundle: boolean): Counted {
  if (written.length > longest) return { name: written, quantity: '' }
  const thing = written.replace(wordBefore, (before, word: string) => {
    const number = numberInWords(word)
    return number > 1 ? `${number} x ` : before
  })
  for (const from of [countBehind, countBefore, ...(isBundle ? [] : [countInBrackets])]) {
    const [name, quantity] = apart(thing, from)
    if (quantity) return { name, quantity }
  }
  return { name: thing, quantity: '' }
}

/**
 * A line of a list as people write it: "2x Tent (2 gp each)", "Tent, 2 gp, 20 lb. x2". What is told of a thing stands behind
 * it in any order, and is taken from the end.
 */
export function lineOfList(
  pasted: string,
  isWeighed: boolean,
): Counted & { price: string; weight?: string; notes?: string } {
  if (pasted.length > longest) return { name: pasted, price: '', quantity: '' }
  const written = pasted
    .replace(kindOfTreasure, (_, kind: string, count?: string) => (count ? `${count} ${kind}` : ''))
    .replace(/\((each|ea\.?)\)/i, '$1')
    .replace(sumBehind, '$1')
    .replace(countBeforeNote, '$2 $1')
    .trim()
    .replace(coinsTold, '$2 $1')
  const sum = written.replace(findingBefore, '')
  if (isSum(sum)) return { name: withOurCoins(sum), price: '', quantity: '' }
  const [columns = '', heavy = '', dear = ''] = hasPrice.test(written) ? (ofWeapons.exec(written) ?? []) : []
  const line = written.slice(0, written.length - columns.length) + heavy + dear
  const notes = columns.replace(heavy, '').replace(dear, '').trim()
  const told = { quantity: '', weight: '', price: '' }
  let [thing, before, weighed] = [line, '', '']
  while (thing !== before) {
    before = thing
    if (!told.quantity) [thing, told.quantity] = apart(thing, countBehind)
    const whole = thing
    if (!told.weight) [thing, told.weight] = apart(whole, weightBehind)
    weighed += whole.slice(thing.length)
    if (told.price) continue
    thing = thing
      .replace(perUnit, ' (per $2) – $1')
      .replace(formerPrice, ' (was $1$2) – ')
      .replace(remark, ' ($2$3) – $1')
    ;[thing, told.price] = apart(thing, priceBehind)
  }
  const isBundle = told.price !== '' && !eachInPrice.test(line.slice(thing.length))
  const sold = told.quantity ? { ...told, name: thing } : counted(thing, isBundle)
  const [name, price] = told.price ? [sold.name, told.price] : apart(sold.name, priceBefore)
  const good = { name, price: withOurCoins(price), quantity: sold.quantity, ...(notes && { notes }) }
  if (!told.weight) return good
  // A pound of flour is sold as such.
  return price || isWeighed ? { ...good, weight: told.weight } : { ...good, name: name + weighed }
}

/**
 * "Ruby (50 gp), pearl (100 gp) and 2 garnets (10 gp each)" are three, as "6 torches, 2 ropes" are two; "2 gp, 5 sp" is one
 * price. Behind a name such as "Ana:", it `isSurely` a list.
 */
export function goodsInLine(line: string, isSurely = false): string[] {
  const [end = '', last = []] = coinsBehind.exec(line) ?? []
  const found = line.slice(0, line.length - end.length)
  const [begin = '', first = []] = coinsBefore.exec(found) ?? []
  if (first.length + last.length > 0) return [first, found.slice(begin.length).split(besideCoins), last].flat()
  const things = line.split(/,\s+(?:and\s+)?/)
  if (things.every((thing) => countBefore.test(thing))) return things
  const belongings = equipmentParts(line.replace(placeOfGoods, ''))
  if (belongings.length > 3 && !belongings.some((part) => toldOfThing.test(part.replace(countBefore, ''))))
    return belongings.flatMap((part) => part.split(another))
  const goods = line.split(betweenGoods)
  if (goods.length === 1 || !goods.every((good) => hasPrice.test(good) && !isSum(good)))
    return isSurely ? line.split(besideCoins) : [line]
  // "Gems: 10 x 50 gp, 5 x 100 gp": all of them are gems.
  const [, kind] = kindOfTreasure.exec(line) ?? []
  return goods.map((good) => (kind && isSum(good.replace(/^\d+ ?[x×@]/, '')) ? `${kind}: ${good}` : good))
}
