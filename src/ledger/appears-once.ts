import { roomLink } from '#storage/state/room-link.ts'

/** Where everybody reads of what moved. Without a room there is no chat: what is meant for it waits for the first one. */
export const appearsOnce = (): string =>
  roomLink().joined ? 'It appears once in Activity and the party chat.' : 'It appears once in Activity.'
