import { plainText, searchTerms } from '#model/base/search.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { groupLine } from '#model/rules/items/line-of-list.ts'
import type { Owners } from '#shell/pasted-goods.ts'

const everybody =
  /^(?:the )?(?:party|group|team|all|everybody|everyone|shared)(?: (?:bag|coins|fund|gear|gold|inventory|items|loot|money|purse|stuff|treasure))?$/i

const possession = /['’]s?(?: (?:gear|inventory|items|loot|share|stuff|things))?$/i

/** "Ana", "Ana's loot" and "Ana Flint" are one. */
function isSame({ name }: Purse, told: string): boolean {
  const [fewer = [], more = []] = [name, told]
    .map((text) => searchTerms(text.replace(possession, '')))
    .toSorted((a, b) => a.length - b.length)
  return fewer.length > 0 && fewer.every((word) => more.includes(word))
}

/** Without a colon, "Letter to Ana" is a thing, and so is a "Bag of Holding", whatever a fund is called. */
const isTitleOf = ({ kind, name }: Purse, title: string) =>
  kind === 'character' && `${plainText(name)} `.startsWith(`${plainText(title)} `)

/**
 * Whose pasted things are, as a column, a title such as "Ana:" above them or their own line says. Whoever has no purse stands
 * in the notes.
 */
export function ownersAmong(purses: readonly Purse[], shared: Purse | undefined): Owners {
  const purseOf = (told: string, isTheirs = isSame) => {
    // What "Ana & Bo" have together is neither's alone.
    const all = [told, ...told.split(/[,/&+]|\band\b/i)]
    const [, other] = purses.filter((purse) => all.some((one) => isTheirs(purse, one)))
    return everybody.test(told) ? shared : other ? undefined : purses.find((purse) => isTheirs(purse, told))
  }
  return {
    isOne: (told) => purseOf(told.replace(/:$/, ''), isTitleOf) !== undefined,
    settle(goods) {
      let above: Purse | undefined
      return goods.flatMap((good) => {
        const { name, price, quantity, owner: told = '', notes = '' } = good
        const isTitle = !price && !quantity && !notes && !told
        const isMarked = isTitle && name.endsWith(':')
        const titled = isMarked ? purseOf(name.slice(0, -1)) : isTitle ? purseOf(name, isTitleOf) : undefined
        if (titled || isMarked) {
          // "Weapons:" may be a part of what is Ana's.
          above = titled ?? (groupLine.test(name) ? above : undefined)
          return []
        }
        const own = told ? purseOf(told) : above
        return [{ ...good, owner: own?.id, notes: told && !own ? `Owner: ${told}\n${notes}`.trim() : notes }]
      })
    },
  }
}
