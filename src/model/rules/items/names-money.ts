import { readMoney, withEnglishCoins } from '../../base/money/read-money.ts'

const money = /\b(?:coins?|coinage|money|cash|treasures?|treasury|hoards?|riches|wealth|fortune)\b/i
/** With a thing behind it, a metal is what that is made of: “Gold ring”. */
const metal =
  /(?<!\()\b(?:copper|silver|electrum|gold|platinum)(?:s|\s+(?:coins?|pieces?))?(?=$|[^\w\s]|\s+(?:\(|(?:from|of|in|on|for|and|with)\b))/i
/** “20 gp”, “Pouch with 20 gp”; but a “Gem (20 gp)” only says what it is worth. */
const amount = /^[\d.,\s]*[csegp]p$|\b(?:of|with|and)\s+[\d.,\s]*\d\s*[csegp]p\b/i

/** What a name comes to that is nothing but a sum: “1,200 gp”, “90 gp, 15 sp”, “50 Goldmünzen”. */
export function sumNamed(name: string): number | undefined {
  return /\p{L}/u.test(name) ? readMoney(name, 'gp').copper : undefined
}

/** Whether a thing goes by a name that money has, too: “Gold”, “Dragon hoard”, “Bag of gold”, “20 gp”. */
export function namesMoney(name: string): boolean {
  return (
    sumNamed(name) !== undefined || [money, metal, amount].some((words) => words.test(withEnglishCoins(name.trim())))
  )
}

/** "Ana owes Bo", "Debt to the guild", or the title above such lines. Among goods, it would count as wealth. */
export const namesDebt = (name: string) =>
  /\bow(?:es?|ed (?:to|by))\b|^debts?$|\b(?:debt|loan) (?:to|from)\b/i.test(name)
