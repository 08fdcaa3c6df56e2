import { useState } from 'react'
import { useCommandId } from '#ledger/use-command-id.ts'
import { useLedgerActions } from '#ledger/ledger-actions.ts'

/** Puts coins into a purse that nobody had before. */
export function useFoundCoins(purseId: string, copper: number) {
  const { post } = useLedgerActions()
  const [isBusy, setBusy] = useState(false)
  const { commandId, renew } = useCommandId(`${purseId}|${copper}`)
  /** Gives the id of their line in the ledger, once they are there. */
  const receive = async (): Promise<string | undefined> => {
    setBusy(true)
    const isReceived = await post(purseId, copper, 'Found coins', { commandId })
    setBusy(false)
    if (!isReceived) return undefined
    renew()
    return commandId
  }
  return { isBusy, receive }
}
