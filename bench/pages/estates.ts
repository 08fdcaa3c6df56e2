import { changeCampaign } from '#storage/db/change-table.ts'
import { runDeviceCommand } from '#storage/ops/run-command.ts'
import { busyEstates, season } from '../busy-estates.ts'

/** What the bench calls inside the browser. */
const measured = {
  async fill(): Promise<void> {
    await changeCampaign(() => busyEstates(50))
  },

  async plan(): Promise<void> {
    await runDeviceCommand(season)
  },

  /** From the call to the committed transaction. */
  async purchase(round: number): Promise<number> {
    const buy = { kind: 'buy', stockId: `stock-${round}`, purseId: 'purse-1', quantity: 1 } as const
    const start = performance.now()
    await runDeviceCommand({ id: `purchase-${round}`, ...buy })
    return performance.now() - start
  },
}

declare global {
  interface Window {
    estates: typeof measured
  }
}

window.estates = measured
