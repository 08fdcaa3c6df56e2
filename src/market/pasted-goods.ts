import type { ClipboardEvent } from 'react'
import { readMoney } from '#model/base/money/read-money.ts'

/** Goods as the three fields of a form hold them. */
interface PastedGoods {
  name: string
  price: string
  quantity: string
}

const columns = {
  price: /price|cost|preis|wert|value/i,
  quantity: /quantity|qty|stock|amount|count|menge|anzahl|st(?:ü|ue)ck/i,
}

/** German tables count GM, SM and KM. */
const withOurCoins = (price: string) =>
  price.replaceAll(/([pgesk])m\b/gi, (_, letter: string) => `${letter.replace(/k/i, 'c').toLowerCase()}p`)

/**
 * The rows of a spreadsheet that somebody pastes where a name is typed; its columns stand in the order of the fields, unless
 * a first row names them. Nothing for a mere name.
 */
export function pastedGoods(event: ClipboardEvent): PastedGoods[] | undefined {
  const text = event.clipboardData.getData('text/plain').trimEnd()
  const sign = text.includes('\t') ? '\t' : ';'
  const rows = text
    .split(/[\r\n]+/)
    .map((line) =>
      line.split(sign).map((cell) =>
        cell
          .trim()
          .replace(/^"(.*)"$/, '$1')
          .replaceAll('""', '"'),
      ),
    )
    .filter((cells) => cells.some(Boolean))
  const [head = []] = rows
  if (rows.length < 2 && !text.includes('\t')) return undefined
  event.preventDefault()

  const placeOf = (column: RegExp) => head.findIndex((cell, at) => at > 0 && column.test(cell))
  const [pricesAt, quantitiesAt] = [placeOf(columns.price), placeOf(columns.quantity)]
  const hasHead = Math.max(pricesAt, quantitiesAt) > 0
  // "Price (sp)" says it for all below.
  const [coin = ''] = (hasHead && /\b[pgesc]p\b/i.exec(withOurCoins(head[pricesAt] ?? ''))) || []
  return rows.slice(hasHead ? 1 : 0).map((cells) => {
    const price = withOurCoins(cells[hasHead ? pricesAt : 1] ?? '')
    const isBare = coin !== '' && /\d$/.test(price) && readMoney(`${price} ${coin}`, 'gp').copper !== undefined
    const [name = ''] = cells
    return { name, price: isBare ? `${price} ${coin}` : price, quantity: cells[hasHead ? quantitiesAt : 2] ?? '' }
  })
}
