import { derivedId } from '../../base/derived-id.ts'
import { findById } from '../../base/index-of-id.ts'
import type { CampaignTable } from '../../records/campaign-table.ts'
import type { Journey } from '../../records/party/journey.ts'

/** The ledger line that a coach's booking is paid with. */
export function coachFareLineId(orderId: string): string {
  return derivedId(orderId, '-payment')
}

/** A device has only the newest lines of a long ledger, but whoever has set out has paid. */
export function isFarePaid({ ledger }: Pick<CampaignTable, 'ledger'>, { status, costs: { fare } }: Journey): boolean {
  if (!fare) return false
  return (
    (status !== 'planned' && status !== 'proposed') || findById(ledger, coachFareLineId(fare.orderId)) !== undefined
  )
}
