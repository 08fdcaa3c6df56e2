import DiceBox from '@3d-dice/dice-box-threejs'
import { diceBoxId } from './dice-box-id.ts'
import { diceColorset } from './dice-themes.ts'

/*
 * The dice themselves. They are heavy, so nothing imports this file but the first roll that is to be seen.
 */

export interface DiceRoller {
  /** Throws dice that come to lie on the given faces, and gives the faces that do lie there, in the same order. */
  roll: (notation: string, themeId: string) => Promise<number[]>
  clear: () => void
}

export async function createDiceRoller(themeId: string): Promise<DiceRoller> {
  const box = new DiceBox(`#${diceBoxId}`, {
    sounds: false,
    shadows: true,
    theme_surface: 'green-felt',
    theme_customColorset: diceColorset(themeId),
    theme_material: 'plastic',
    gravity_multiplier: 400,
    baseScale: window.innerWidth >= 700 ? 150 : 110,
    strength: 1.4,
  })
  await box.initialize()
  // As sharp as the screen, up to where it only costs time.
  box.renderer.setPixelRatio(Math.min(2, window.devicePixelRatio))
  return {
    async roll(notation, theme) {
      await box.updateConfig({ theme_customColorset: diceColorset(theme) })
      await box.roll(notation)
      // The roller notes some dice before it turns them to the wanted face, every d4 among them: read them all again.
      for (const die of box.diceList) {
        die.result = []
        die.storeRolledValue('forced')
      }
      return box.getDiceResults().sets.flatMap(({ rolls }) => rolls.map(({ value }) => value))
    },
    clear: () => box.clearDice(),
  }
}
