import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { runDeviceCommand } from '#storage/ops/run-command.ts'
import { largeCampaign } from '#model/testing/large-campaign.ts'

/** What the bench calls inside the browser. */
const measured = {
  async fill(): Promise<void> {
    await changeCampaign(largeCampaign)
  },

  /** From the call to the committed transaction. */
  async purchase(round: number): Promise<number> {
    const start = performance.now()
    await runDeviceCommand({
      id: `purchase-${round}`,
      kind: 'buy',
      stockId: `stock-${round}`,
      purseId: 'purse-1',
      quantity: 1,
    })
    return performance.now() - start
  },

  /** How long a window needs to know what another one changed. */
  async read(): Promise<number> {
    const start = performance.now()
    await readCampaign()
    return performance.now() - start
  },

  /** A command that only adds to the campaign's history. */
  async historyLine(round: number): Promise<number> {
    const { purses } = await readCampaign()
    const coins = purses.find(({ id }) => id === 'purse-2')?.coins
    if (!coins) throw new Error('The purse is missing.')
    const after =
      round % 2 === 0
        ? { ...coins, pp: coins.pp + 1, gp: coins.gp - 10 }
        : { ...coins, pp: coins.pp - 1, gp: coins.gp + 10 }
    const start = performance.now()
    await runDeviceCommand({ id: `change-${round}`, kind: 'coin-exchange', purseId: 'purse-2', before: coins, after })
    return performance.now() - start
  },
}

declare global {
  interface Window {
    measured: typeof measured
  }
}

window.measured = measured
