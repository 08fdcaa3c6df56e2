/*
 * Draws coins, items, total and distance from the average for each character. The table first
 * finds the greatest gap, and each row then turns its own gap into words and a bar measured
 * against it. Compared characters stand above the average line, the others follow in a list of
 * their own. A row's name links to the receipts behind it.
 */
import { clsx } from 'clsx'
import type { CSSProperties } from 'react'
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { countOf } from '#model/base/text.ts'
import { betweenSessions } from '#model/rules/treasure/fairness/loot-periods.ts'
import {
  averageOf,
  type FairnessRow,
  type FairnessStanding,
  type Fraction,
  roundFraction,
  wholeCampaign,
} from '#model/rules/treasure/fairness/standing.ts'
import { AppLink } from '#shell/links/app-link.tsx'
import { Badge } from '#ui/controls/badge.tsx'
import { Person } from '#ui/icons/person.tsx'
import { Worth } from '#ui/money/worth.tsx'
import { fairnessLink } from './fairness-link.ts'
import './fairness.css'

interface FairnessTableProps {
  standing: FairnessStanding
  isDm: boolean
}

/** One row for each character. One upright line through all of them is the average. */
export function FairnessTable({ standing, isDm }: FairnessTableProps) {
  const { rows, others, compared, n, period } = standing
  // The widest gap among the compared rows, in copper and whichever its direction: -200/3 and
  // 100/3 give about 66.7. It is at least 1, so Gap never divides by zero.
  const scale = Math.max(1, ...rows.map(({ gap }) => (gap ? Math.abs(gap.num / gap.den) : 0)))
  // The whole campaign and the time between sessions are worded as the party's average, a single
  // session as that of its own party.
  const isParty = period === wholeCampaign || period === betweenSessions
  // The links keep the shown period, so the receipts open for the same stretch of play as the row.
  const rowsOf = (list: readonly FairnessRow[]) => (
    <ul className="fairness-rows">
      {list.map((row) => (
        <li key={row.purseId}>
          <Row row={row} href={fairnessLink(period, row.purseId)} scale={scale} />
        </li>
      ))}
    </ul>
  )
  return (
    <>
      <div className="fairness-row fairness-heads caps" aria-hidden>
        <span>Character</span>
        <span>Coins</span>
        <span>Items</span>
        <span>Total</span>
        <span>Gap against the average</span>
      </div>
      {compared && (
        <>
          {rowsOf(rows)}
          <p className="fairness-row fairness-average">
            <span className="fairness-name">
              {isParty ? 'Party average' : 'Session average'}, {countOf(n, 'character')} in{' '}
              {isParty ? 'the party' : "that session's party"} (rounded to the nearest copper)
            </span>
            <span className="fairness-amount fairness-total">
              <Worth copper={averageOf(standing)} ruled />
            </span>
            <span className="fairness-gap" />
          </p>
        </>
      )}
      {others.length > 0 && (
        <>
          {compared && (
            <h3 className="caps fairness-apart">
              {isDm ? 'Away from the party · not in the average' : 'Not compared'}
            </h3>
          )}
          {rowsOf(others)}
        </>
      )}
    </>
  )
}

interface RowProps {
  row: FairnessRow
  href: string
  scale: number
}

function Row({ row, href, scale }: RowProps) {
  const { purseId, name, mine, status, joined, unvalued, coins, items, total, gap } = row
  // The row carries no portrait, so it is looked up in the ledger; a purse that isn't found leaves
  // it undefined.
  const portrait = useLedgerValue(({ purses }) => findById(purses, purseId)?.portrait)
  const notes = [
    status === 'away' && 'Away from the party',
    status === 'former' && 'Former character',
    joined !== null && `Joined in Session ${joined}`,
    unvalued > 0 && `${countOf(unvalued, 'item')} without a recorded value`,
  ].filter(Boolean)
  // A row without a gap isn't held against the average, and its last cell says so in words in
  // place of a bar.
  return (
    <div className={clsx('fairness-row', mine && 'is-mine', !gap && 'is-apart')}>
      <Person name={name} portrait={portrait} />
      <span className="fairness-name">
        <span className="font-semibold">
          <AppLink
            href={href}
            className="fairness-open"
            aria-label={`${name}: total ${formatCopper(total)}${gap ? `; ${gapText(gap, true)}` : ''}`}
          >
            {name}
          </AppLink>{' '}
          {mine && <Badge tone="strong">You</Badge>}
        </span>
        {notes.length > 0 && <span className="small hint">{notes.join(' · ')}</span>}
      </span>
      <Amount label="Coins" copper={coins} />
      <Amount label="Items" copper={items} />
      <Amount label="Total" copper={total} isTotal />
      {gap ? (
        <Gap gap={gap} scale={scale} />
      ) : (
        <span className="fairness-gap fairness-gap--none">
          {mine ? 'shown when you rejoin' : status === 'former' ? 'not compared' : 'not compared while away'}
        </span>
      )}
    </div>
  )
}

function Amount({ label, copper, isTotal = false }: { label: string; copper: number; isTotal?: boolean }) {
  return (
    <span className={clsx('fairness-amount', isTotal && 'fairness-total')}>
      <span className="fairness-label">{label}</span>
      <Worth copper={copper} ruled />
    </span>
  )
}

/** "3 cp behind"; read aloud, it also says what of. */
export function gapText(gap: Fraction, isAloud = false): string {
  // The gap stays an exact fraction up to here. The wording follows the rounded copper, so a gap
  // that rounds to 0 is called level and not 0 cp behind.
  const copper = roundFraction(gap)
  if (copper === 0) return 'level with the average'
  const [behind, ahead] = isAloud ? ['behind the average', 'ahead of the average'] : ['behind', 'ahead']
  // The sign goes into the word: -3 reads as 3 cp behind.
  return `${formatCopper(Math.abs(copper))} ${copper < 0 ? behind : ahead}`
}

/** How far a row is from the average; the greatest distance fills its half. */
function Gap({ gap, scale }: { gap: Fraction; scale: number }) {
  // The bar goes by the unrounded distance, so a gap too small for a whole copper still shows one.
  const distance = gap.num / gap.den
  // A percentage with one decimal, where 50 is the full half: a distance of 30 on a scale of 90
  // gives 167 / 10 = 16.7. Tiny gaps get at least 2, so that they can still be seen.
  const length = Math.max(2, Math.round((Math.abs(distance) / scale) * 500) / 10)
  return (
    <span className={clsx('fairness-gap', distance > 0 ? 'fairness-gap--ahead' : 'fairness-gap--behind')}>
      <span>{gapText(gap)}</span>
      {distance !== 0 && <i aria-hidden style={{ '--at': `${length}%` } as CSSProperties} />}
    </span>
  )
}
