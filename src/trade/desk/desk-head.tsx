import { formatCopper } from '#model/base/money/money-text.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import { parseFinance } from '#model/records/finance/finance-state.ts'
import { hasPendingDowntime } from '#model/rules/finance/pending-downtime.ts'
import { DraftNotice, type NoticedDraft } from '#shell/drafts/draft-notice.tsx'
import { FeatureGround } from '#shell/features/feature-screen.tsx'
import type { CommandForm } from '#shell/use-command-form.ts'
import { ErrorLine } from '#ui/messages/error-line.tsx'
import { campaignTotals } from '../finances/campaign-totals.ts'

export const deskTexts = { done: 'Campaign finances saved.', failed: 'Unable to save finances.' }

/** What a form of the desk asks before it drops a draft. */
export const deskSubject = 'campaign finance'

/** The whole campaign's money has this place on each of the desk's screens. */
export const deskAnchor = 'campaign-finance'

export const campaignRecordsOnly =
  'Campaign records only. Uses the existing party/character purses and inventory, independently of account character profiles.'

/** Under the screen's title: what the whole campaign has. */
export function CampaignTotals({ table }: { table: CampaignTable }) {
  const { coins, value, debt } = campaignTotals(table)
  const totals = {
    Coins: formatCopper(coins),
    'Inventory value': formatCopper(value),
    'Outstanding loans': formatCopper(debt),
    'In-game day': parseFinance(table.journal.finance).day,
  }
  return (
    <FeatureGround>
      {/* oxlint-disable-next-line jsx-a11y/no-noninteractive-tabindex -- without a pointer, only arrow keys slide it */}
      <p className="desk-totals" role="group" aria-label="Campaign totals" tabIndex={0}>
        {/* What the Desk and Party sum up is the party's alone, and less. */}
        {table.purses.some(({ control }) => control === 'npc') && <span>With NPCs and exchanges: </span>}
        {Object.entries(totals).map(([label, total]) => (
          <span key={label}>
            {label} <strong>{total}</strong>{' '}
          </span>
        ))}
      </p>
    </FeatureGround>
  )
}

interface DeskFaultProps {
  edited: NoticedDraft
  form: CommandForm
  /** Told where another window changed the same. */
  clash: string
}

/** Why a form wasn't saved, or can't be yet. */
export function DeskFault({ edited, form, clash }: DeskFaultProps) {
  return (
    <>
      <DraftNotice of={edited} clash={clash} />
      {!edited.isClashing && <ErrorLine>{form.error}</ErrorLine>}
    </>
  )
}

/** Follows the title of what can't change while days are prepared. */
export function AwaitingApproval({ table }: { table: CampaignTable }) {
  return hasPendingDowntime(table) && <span className="hint"> · Awaiting DM approval</span>
}
