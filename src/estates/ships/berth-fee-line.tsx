/*
 * Works out from the ledger what a ship's berth costs a day and shows it as one sentence, or
 * nothing if the facility isn't found or the fee isn't above 0.
 */
import { useLedgerValue } from '#ledger/use-ledger.ts'
import { findById } from '#model/base/index-of-id.ts'
import { formatCopper } from '#model/base/money/money-text.ts'
import { readFleet } from '#model/records/fleet/fleet-state.ts'
import type { Vessel } from '#model/records/fleet/vessel.ts'
import type { Holding } from '#model/records/items/holding.ts'
import { berthFee } from '#model/rules/fleet/berth-fee.ts'

/**
 * Facility and mode are passed apart from the ship, so that a form can show the fee of a choice
 * not yet sent.
 */
interface BerthFeeLineProps {
  ship: Holding
  facilityId: string | null
  mode: Vessel['mode']
}

/** What a dock or yard takes each day, wherever somebody chooses it or pays for it. */
export function BerthFeeLine({ ship, facilityId, mode }: BerthFeeLineProps) {
  const text = useLedgerValue(({ holdings, journal }) => {
    const facility = findById(readFleet(journal.fleet).facilities, facilityId ?? '')
    const fee = berthFee(facility, { mode, ship, findProperty: (id) => findById(holdings, id) })
    return facility && fee > 0 ? `${facility.name} takes ${formatCopper(fee)} a day.` : ''
  })
  return text ? <p className="small work-wide">{text}</p> : null
}
