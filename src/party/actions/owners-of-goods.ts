import { searchTerms } from '#model/base/search.ts'
import type { Purse } from '#model/records/characters/purse.ts'
import { groupLine } from '#model/rules/items/line-of-list.ts'
import type { PastedGoods } from '#shell/pasted-goods.ts'

const everybody =
  /^(?:the )?(?:party|group|team|all|everybody|everyone|shared)(?: (?:bag|coins|fund|gear|gold|inventory|items|loot|money|purse|stuff|treasure))?$/i

/** "Ana" and "Ana Flint" are one. */
function isSame(one: string, other: string): boolean {
  const [fewer = [], more = []] = [searchTerms(one), searchTerms(other)].toSorted((a, b) => a.length - b.length)
  return fewer.length > 0 && fewer.every((word) => more.includes(word))
}

/**
 * Pasted things with the purses of their owners, as a column or a title such as "Ana:" above them says. `chosen` gets what
 * is nobody's; whoever has no purse stands in the notes.
 */
export function withOwners(
  goods: readonly PastedGoods[],
  purses: readonly Purse[],
  shared: Purse | undefined,
  chosen: Purse | undefined,
): readonly PastedGoods[] {
  const purseOf = (told: string) => {
    const [found, other] = purses.filter(({ id, name }) => id === told || isSame(name, told))
    return everybody.test(told) ? shared : other ? undefined : found
  }
  let above: Purse | undefined
  const owned = goods.flatMap((good) => {
    const { name, price, quantity, owner: told = '', notes = '' } = good
    const isTitle = !price && !quantity && !notes && !told
    const titled = isTitle ? purseOf(name.replace(/:$/, '')) : undefined
    if (titled || (isTitle && name.endsWith(':'))) {
      // "Weapons:" may be a part of what is Ana's.
      above = titled ?? (groupLine.test(name) ? above : undefined)
      return []
    }
    const own = told ? purseOf(told) : above
    return [{ ...good, owner: own?.id, notes: told && !own ? `Owner: ${told}\n${notes}`.trim() : notes }]
  })
  // Once some are somebody's, the one before doesn't say whose the next is.
  return owned.some(({ owner }) => owner) ? owned.map((good) => ({ ...good, owner: good.owner ?? chosen?.id })) : owned
}
