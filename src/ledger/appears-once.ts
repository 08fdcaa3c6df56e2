import { roomLink } from '#storage/state/room-link.ts'

/** Where everybody reads of what moved. Without a room there is no chat: what is meant for it waits for the first one. */
export const appearsOnce = (): string => `It appears once in Activity${roomLink().joined ? ' and the party chat' : ''}.`
