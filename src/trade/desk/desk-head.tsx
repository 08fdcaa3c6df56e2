import { useId } from 'react'
import { formatCopper } from '#model/base/money/money-text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import { hasPendingDowntime } from '#model/rules/finance/pending-downtime.ts'
import { useAddressed } from '#ui/use-addressed.ts'
import { campaignTotals } from '../finances/campaign-totals.ts'

export const deskTexts = { done: 'Campaign finances saved.', failed: 'Unable to save finances.' }

/** What a form of the desk asks before it drops a draft. */
export const deskSubject = 'campaign finance'

interface DeskBlockProps {
  title: string
  table: CampaignTable
  className?: string
  children: React.ReactNode
}

/** One part of the desk, under what the whole campaign has. */
export function DeskBlock({ title, table, className, children }: DeskBlockProps) {
  const anchorId = 'campaign-finance'
  useAddressed(anchorId)
  const titleId = useId()
  const { coins, value, debt } = campaignTotals(table)
  return (
    <section id={anchorId} className={className} aria-labelledby={titleId}>
      <header className="finance-head">
        <h2 id={titleId} className="heading">
          {title}
          {hasPendingDowntime(table) && <span className="hint"> · Awaiting DM approval</span>}
        </h2>
        <p className="small hint finance-totals">
          <span>
            Coins <strong>{formatCopper(coins)}</strong>
          </span>
          <span>
            Inventory value <strong>{formatCopper(value)}</strong>
          </span>
          <span>
            Outstanding loans <strong>{formatCopper(debt)}</strong>
          </span>
          <span>
            In-game day <strong>{parseFinance(table.journal.finance).day}</strong>
          </span>
        </p>
        <p className="small hint finance-about">
          Campaign records only. Uses the existing party/character purses and inventory, independently of account
          character profiles.
        </p>
      </header>
      {children}
    </section>
  )
}
