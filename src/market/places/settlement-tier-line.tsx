import { useLedgerValue } from '#ledger/use-ledger.ts'
import { settlementLabel, settlementProfileAt } from '#model/rules/settlements/settlement-profile.ts'

/** "Small town · about 2,000"; for a part of a town, with the town's name. */
export function SettlementTierLine({ locationId }: { locationId: string }) {
  const line = useLedgerValue(({ journal }) => {
    const governing = settlementProfileAt(journal, locationId)
    return governing && `${governing.inherited ? `${governing.location.name}: ` : ''}${settlementLabel(governing)}`
  })
  return line ? <p className="small hint">{line}</p> : null
}
