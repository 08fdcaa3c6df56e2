/** How people play together: all at once, or one after the other. */
export type RoomMode = 'live' | 'turns'

export const roomModes = [
  { value: 'live', label: 'Live' },
  { value: 'turns', label: 'Turn-based' },
] as const
