declare module '@3d-dice/dice-box-threejs' {
  interface ThrownDie {
    result: unknown[]
    /** Reads the face that lies on top and adds it to `result`. */
    storeRolledValue: (reason: string) => void
  }

  interface Body {
    position: { copy: (from: Body['position']) => void; clone: () => Body['position'] }
    quaternion: { copy: (from: Body['quaternion']) => void; clone: () => Body['quaternion'] }
    sleep: () => void
  }

  interface LandedDice {
    sets: { rolls: { value: number }[] }[]
  }

  export default class DiceBox {
    constructor(selector: string, options: Record<string, unknown>)
    diceList: ThrownDie[]
    /** Whether it reckons a throw or shows it. */
    animstate: 'simulate' | 'throw' | 'afterthrow'
    /** The space in which the dice fall. */
    world: { bodies: Body[]; step: (seconds: number) => void }
    /** There once the box is initialized. */
    renderer: { setPixelRatio: (ratio: number) => void }
    initialize(): Promise<void>
    updateConfig(options: { theme_customColorset: object }): Promise<void>
    roll(notation: string): Promise<unknown>
    getDiceResults(): LandedDice
    clearDice(): void
  }
}
