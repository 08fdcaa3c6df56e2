import { createListeners } from '#platform/listeners.ts'

/*
 * While a room's membership is being saved to the account, what the account tells of its rooms is about to change:
 * whoever reads it waits.
 */

const { subscribe, notify } = createListeners()
let running = 0

export const subscribeMembershipSaves = subscribe

export function isMembershipSaving(): boolean {
  return running > 0
}

export async function runMembershipSave<Result>(action: () => Promise<Result>): Promise<Result> {
  running += 1
  notify()
  try {
    return await action()
  } finally {
    running -= 1
    notify()
  }
}
