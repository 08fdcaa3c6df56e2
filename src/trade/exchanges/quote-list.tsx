/*
 * Lists commodity quotes and keeps the details somebody opened mounted. One state object holds the
 * chosen key, the keys opened so far and whether the sheet is unfolded; the selected row is worked
 * out from it on each render and written back when it differs. Listed rows come first, as many as
 * are drawn, then opened rows that are not among them.
 */
import { useCallback, useEffect, useRef, useState } from 'react'
import { type CommodityQuoteRow, quoteKey } from '#model/rules/trade/commodity-quote-rows.ts'
import type { CommodityBoardProps } from './commodity-board.tsx'
import { CommodityBoardRow } from './commodity-board-row.tsx'
import { CommodityDetail } from './commodity-detail.tsx'
import { useDrawnRows } from './use-drawn-rows.tsx'

interface QuoteListProps extends CommodityBoardProps {
  rows: readonly CommodityQuoteRow[]
  listed: readonly CommodityQuoteRow[]
  isNamed: boolean
}

/**
 * The rows, each with its details once somebody looked at them. They stay when another row is chosen or a filter hides
 * the row, and with them a half-filled order.
 */
export function QuoteList({ rows, listed, isNamed, ...board }: QuoteListProps) {
  const { initialExchange = '', initialCommodity = '', market, dm, renderTrade } = board
  const linked = rows.find(({ key, commodity }) =>
    initialExchange ? key === quoteKey(initialExchange, initialCommodity) : commodity.id === initialCommodity,
  )
  // Read on the first render only, so a link that arrives later does not unfold the sheet by
  // itself.
  const [chosen, setChosen] = useState<{ key?: string; opened: readonly string[]; isUnfolded: boolean }>({
    opened: [],
    isUnfolded: linked !== undefined,
  })
  // The first match wins: the chosen row, the linked quote, any row of the linked exchange, the
  // first listed row, then the first row at all. The search runs over rows, not listed, so a
  // filter does not take the choice away.
  const selected =
    rows.find(({ key }) => key === chosen.key) ??
    linked ??
    rows.find(({ exchange }) => exchange.id === initialExchange) ??
    listed[0] ??
    rows[0]
  // Setting state while rendering makes React render again before it shows anything. The key test
  // ends the loop, because the next pass finds the row by the key just stored.
  if (selected && selected.key !== chosen.key)
    setChosen({ ...chosen, key: selected.key, opened: [...chosen.opened, selected.key] })
  const select = useCallback((key: string) => {
    // Choosing another row unfolds it, and choosing the same one again flips the fold: from "a"
    // unfolded, "a" folds it and "b" opens "b". The Set keeps a key from being listed twice.
    setChosen((last) => ({
      key,
      opened: [...new Set([...last.opened, key])],
      isUnfolded: key !== last.key || !last.isUnfolded,
    }))
  }, [])
  const { key: chosenKey, isUnfolded } = chosen
  const list = useRef<HTMLUListElement>(null)
  // Where its sheet unfolds within the list, the row would else be anywhere.
  useEffect(() => {
    const sheet = list.current?.querySelector('.quote-detail:not([hidden])')
    if (isUnfolded && sheet && getComputedStyle(sheet).position === 'static') sheet.closest('li')?.scrollIntoView()
  }, [chosenKey, isUnfolded])
  // The second argument is the selected row's position counted from 1: 40 for index 39, and 0 when
  // the filter hides it, as indexOf then gives -1.
  const { drawn, room } = useDrawnRows(listed.length, selected && listed.indexOf(selected) + 1)
  const shown = listed.slice(0, drawn)
  // Opened rows end up here when they are filtered out or lie beyond the drawn ones. Dropping them
  // would unmount their details and lose the order typed there.
  const hidden = rows.filter((row) => chosen.opened.includes(row.key) && !shown.includes(row))
  return (
    <>
      <ul ref={list} aria-label="Commodity quotes" data-unfolded={isUnfolded || undefined}>
        {[...shown, ...hidden].map((row) => {
          const isSelected = row === selected
          const isListed = !hidden.includes(row)
          return (
            <li key={row.key} hidden={!isListed && !isSelected}>
              {isListed && <CommodityBoardRow row={row} isNamed={isNamed} isSelected={isSelected} onSelect={select} />}
              {chosen.opened.includes(row.key) && (
                <section aria-label="Selected commodity" className="quote-detail" hidden={!isSelected}>
                  <CommodityDetail row={row} market={market} dm={dm}>
                    {renderTrade?.(row)}
                  </CommodityDetail>
                </section>
              )}
            </li>
          )
        })}
      </ul>
      {room}
    </>
  )
}
