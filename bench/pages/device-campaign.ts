import { changeCampaign, readCampaign } from '#storage/db/change-table.ts'
import { runDeviceCommand } from '#storage/ops/run-command.ts'
import { largeCampaign } from '#model/testing/large-campaign.ts'
import { newCustomEnemy } from '#model/records/encounters/combatant.ts'
import { newEncounter } from '#model/records/encounters/encounter.ts'
import { deviceEncounterRequest } from '#storage/ops/device-encounters.ts'
import type { Timing } from '../clock.ts'

/** What the bench calls inside the browser. */
const measured = {
  async fill(): Promise<void> {
    await changeCampaign(largeCampaign)
  },

  /** From the call to the committed transaction. */
  async purchase(round: number): Promise<Timing> {
    return clock(() =>
      runDeviceCommand({
        id: `purchase-${round}`,
        kind: 'buy',
        stockId: `stock-${round}`,
        purseId: 'purse-1',
        quantity: 1,
      }),
    )
  },

  /** How long a window needs to know what another one changed. */
  async read(): Promise<Timing> {
    return clock(() => readCampaign())
  },

  /** A command that only adds to the campaign's history. */
  async historyLine(round: number): Promise<Timing> {
    const { purses } = await readCampaign()
    const coins = purses.find(({ id }) => id === 'purse-2')?.coins
    if (!coins) throw new Error('The purse is missing.')
    const after =
      round % 2 === 0
        ? { ...coins, pp: coins.pp + 1, gp: coins.gp - 10 }
        : { ...coins, pp: coins.pp - 1, gp: coins.gp + 10 }
    return clock(() =>
      runDeviceCommand({ id: `change-${round}`, kind: 'coin-exchange', purseId: 'purse-2', before: coins, after }),
    )
  },

  /** As a DM leaves them behind over the years: dozens of enemies, each with its long notes. */
  async fillEncounters(count: number): Promise<void> {
    const notes = 'Multiattack. The creature makes two attacks. '.repeat(40)
    const combatants = Array.from({ length: 30 }, (_, index) => ({ ...newCustomEnemy(`enemy-${index}`), notes }))
    const encounter = { ...newEncounter(), combatants }
    for (let index = 0; index < count; index += 1)
      await deviceEncounterRequest('encounters/create', { code: 'device', id: `local-${index}`, encounter })
  },

  async encounterRoll(round: number): Promise<Timing> {
    const requestKey = `a-roll-in-round-${round}`
    return clock(() =>
      deviceEncounterRequest('encounters/roll', { id: 'local-7', revision: 0, requestKey, formula: '1d20' }),
    )
  },
}

declare global {
  interface Window {
    measured: typeof measured
  }
}

window.measured = measured
