/*
 * Puts on the window what the bench calls to fill the browser's database with busy estates, run
 * the season command and time a purchase; fill has to come first, since the others work on the
 * campaign it stores.
 */
import { changeCampaign } from '#storage/db/change-table.ts'
import { runDeviceCommand } from '#storage/ops/run-command.ts'
import { busyEstates, season } from '../busy-estates.ts'
import type { Timing } from '../clock.ts'

/** What the bench calls inside the browser. */
const measured = {
  async fill(): Promise<void> {
    await changeCampaign(() => busyEstates(50))
  },

  async plan(): Promise<void> {
    await runDeviceCommand(season)
  },

  /** From the call to the committed transaction. */
  async purchase(round: number): Promise<Timing> {
    // Each round buys from another stock.
    const buy = { kind: 'buy', stockId: `stock-${round}`, purseId: 'purse-1', quantity: 1 } as const
    return clock(() => runDeviceCommand({ id: `purchase-${round}`, ...buy }))
  },
}

declare global {
  interface Window {
    estates: typeof measured
  }
}

window.estates = measured
