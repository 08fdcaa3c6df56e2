import { useState } from 'react'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'
import { foundCoins } from '#model/records/ledger/ledger-line.ts'

/** Who gets them, where the party has no fund: nobody has to be chosen. */
export const orNewFund = { required: false, prompt: 'A new party fund' }

/** Puts coins into a purse that nobody had before; without one, into a new party fund. */
export function useFoundCoins(purseId: string, copper: number) {
  const { post, createPurse } = useLedgerActions()
  const [isBusy, setBusy] = useState(false)
  const { commandId, renew } = useCommandId(`${purseId}|${copper}`)
  /** Gives the id of their line in the ledger, once they are there. */
  const receive = async (): Promise<string | undefined> => {
    setBusy(true)
    const intoId = purseId || (await createPurse('party', 'Party fund'))
    const isReceived = intoId !== undefined && (await post(intoId, copper, foundCoins, { commandId }))
    setBusy(false)
    if (!isReceived) return undefined
    renew()
    return commandId
  }
  return { isBusy, receive }
}
