import type { ClipboardEvent } from 'react'

/** Goods as the three fields of a form hold them. */
export interface PastedGoods {
  name: string
  price: string
  quantity: string
}

const priceHead = /price|cost|preis|wert|value|^[pgesck][mp]$/i
const quantityHead = /quantity|qty|stock|amount|count|menge|anzahl|st(?:ü|ue)ck/i

/** German tables count GM, SM and KM. */
const withOurCoins = (price: string) =>
  price.replaceAll(/([pgesk])m\b/gi, (_, letter: string) => `${letter.replace(/k/i, 'c').toLowerCase()}p`)

/**
 * The rows of a spreadsheet that somebody pastes where a name is typed; its columns stand in the order of the fields, unless
 * a row above them does. Nothing for a mere name.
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
  if (rows.length < 2 && !text.includes('\t')) return undefined
  event.preventDefault()

  // A title may stand alone above the headings.
  const headAt = Math.max(
    0,
    rows.findIndex((cells) => cells.filter(Boolean).length > 1),
  )
  const head = rows[headAt] ?? []
  // "6 pieces" is no heading.
  const headings = head.slice(1).some((cell) => /\d/.test(cell)) ? [] : head
  const placeOf = (heading: RegExp) => headings.findIndex((cell, at) => at > 0 && heading.test(cell))
  const [priceAt, quantityAt] = [placeOf(priceHead), placeOf(quantityHead)]
  const hasHead = Math.max(priceAt, quantityAt) > 0
  const places = {
    price: priceAt > 0 ? priceAt : quantityAt === 1 ? 2 : 1,
    quantity: quantityAt > 0 ? quantityAt : priceAt === 2 ? 1 : 2,
  }
  // "Price (sp)" says it for all below.
  const [coin = ''] = /\b[pgesc]p\b/i.exec(withOurCoins(headings[priceAt] ?? '')) ?? []
  return rows.slice(hasHead ? headAt + 1 : 0).map((cells) => {
    const [name = ''] = cells
    const price = withOurCoins(cells[places.price] ?? '')
    return {
      name,
      price: coin && /\d$/.test(price) ? `${price} ${coin}` : price,
      quantity: cells[places.quantity] ?? '',
    }
  })
}
