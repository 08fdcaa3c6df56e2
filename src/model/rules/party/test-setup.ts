/** How the owner's Test campaign begins, and what its fields take. */
export const testSetupFields = {
  characters: { label: 'Characters', initial: 4, min: 1, max: 12 },
  gold: { label: 'Starting gold', initial: 100, min: 0, max: 1_000_000 },
  hp: { label: 'Starting HP', initial: 20, min: 1, max: 9999 },
} as const

export type TestSetup = Record<keyof typeof testSetupFields, number>
