/*
 * Rolls for a character, keeps the result in that character's own log and reads the log page by
 * page. Both ways go through `controlledCharacter`, so whoever doesn't control the purse can
 * neither roll nor read.
 */
import { findById } from '#model/base/index-of-id.ts'
import { deepFreeze } from '#model/base/frozen.ts'
import type { CampaignTable } from '#model/records/campaign-table.ts'
import type { CharacterRoll, RollLogPage, RollRequest } from '#model/records/characters/character-roll.ts'
import { characterSheetView, importedSheetOf } from '#model/rules/characters/character-sheet-view.ts'
import { rollForCharacter, rollLogPage, rollsOf } from '#model/rules/characters/character-rolls.ts'
import { controlledCharacter } from '#model/rules/characters/save-character.ts'
import { random32 } from '#platform/random.ts'
import { readCampaign } from '../db/change-table.ts'
import { getSeat, localActor } from '../device/seat.ts'
import { changeOnce } from './change-once.ts'

/**
 * Rolls for a character on this device and keeps the roll with it. A request that was answered before gets the same
 * roll again, so that no retry rolls anew.
 */
export async function rollOnDevice(
  purseId: string,
  request: RollRequest,
): Promise<{ roll: CharacterRoll; table: CampaignTable }> {
  // Carries the roll out of the callback, as `changeOnce` gives back only the table.
  const rolls: CharacterRoll[] = []
  // No `as` is passed: the request key in the log tells a retry from a new request.
  const table = await changeOnce({}, (before, actor) => {
    const purse = controlledCharacter(before, actor, purseId)
    const log = rollsOf(purse)
    // Looked up before anything is rolled, so that a retry is answered even if its revision is
    // outdated by now.
    const known = findById(log, request.requestKey)
    if (known) {
      rolls.push(known)
      return before
    }
    const sheet = characterSheetView(purse, before.holdings, importedSheetOf(before, purseId))
    const roller = { purse, sheet, actor: purse.name, source: 'device', manualAllowed: true, random: random32 } as const
    // Counts on from the last roll in the log: 1 for an empty log, 2 after 1.
    const roll = { ...rollForCharacter(request, roller), seq: (log.at(-1)?.seq ?? 0) + 1, at: Date.now() }
    rolls.push(roll)
    const next = { ...purse, rolls: [...log, roll] }
    // Swaps the one purse by identity; the others stay the same objects.
    return deepFreeze({ ...before, purses: before.purses.map((one) => (one === purse ? next : one)) })
  })
  // Both branches push a roll before they return, and a refusal throws before this line is
  // reached.
  return { roll: rolls[0] as CharacterRoll, table }
}

export async function readDeviceRolls(purseId: string, before?: number): Promise<RollLogPage> {
  return rollLogPage(rollsOf(controlledCharacter(await readCampaign(), localActor(getSeat()), purseId)), before)
}
