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
  const forgetThrow = playBackThrows(box)
  return {
    async roll(notation, theme) {
      await box.updateConfig({ theme_customColorset: diceColorset(theme) })
      forgetThrow()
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

/**
 * The roller reckons each throw to its end, turns the dice by what lies on top then, and reckons it anew while it is seen.
 * Now and then, most of all on a busy device, they come to lie otherwise: so what is seen is the first throw played back.
 * Gives what has to be called before each throw.
 */
function playBackThrows(box: DiceBox): () => void {
  const { world } = box
  const reckon = world.step.bind(world)
  const moments: (() => void)[] = []
  let seen = 0
  world.step = (seconds) => {
    if (box.animstate === 'simulate') {
      reckon(seconds)
      // The dice that are seen are others, at the same places of the list.
      const places = world.bodies.map(({ position, quaternion }) => [position.clone(), quaternion.clone()] as const)
      moments.push(() => {
        for (const [index, [position, quaternion]] of places.entries()) {
          world.bodies[index]?.position.copy(position)
          world.bodies[index]?.quaternion.copy(quaternion)
        }
      })
      return
    }
    moments[seen]?.()
    seen += 1
    if (seen >= moments.length) for (const body of world.bodies) body.sleep()
  }
  return () => {
    moments.length = 0
    seen = 0
  }
}
