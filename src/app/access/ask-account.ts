import type { AccountLibrary } from '#contract/accounts/account-operations.ts'
import { getOnlineStatus } from '#platform/online-status.ts'
import { AccountError, accountRequest } from '#rooms/account-service/account-request.ts'
import { type AccountCheck, deviceOwners, findLenders } from '#storage/device/whose.ts'
import { subscribeWorkspaceEvents } from '#storage/device/workspace-events.ts'

interface AccountAnswer {
  check: AccountCheck
  /** The service hasn't answered yet, and may. */
  isAwaited?: boolean
  library?: AccountLibrary
  /** Of those that have campaigns on this device. */
  lostAccounts?: readonly string[]
}

/** A bad connection may never answer. */
const patience = 8000
/** Nobody should wait for a campaign that is on the device, when the device knows whose it is. */
const shortPatience = 400

/** How long an answer holds that was asked for before the campaign opened. */
const freshTime = 60_000

let early: Promise<AccountAnswer> | undefined

/** Asks behind the opening already: on a phone, the answer takes a third of the time until the campaign shows. */
export function askAccountEarly(): void {
  keepForNext(ask())
}

/** Has the next check take this answer, as long as it is fresh. */
function keepForNext(answer: Promise<AccountAnswer>): void {
  early = answer
  const forget = () => {
    if (early === answer) early = undefined
    leave()
  }
  // Somebody signs in or out in another window.
  const leave = subscribeWorkspaceEvents(({ kind }) => kind === 'account' && forget())
  setTimeout(forget, freshTime)
}

/** Who is signed in, as far as the account service tells in time. `onLate` hears when it tells after all. */
export function askAccount(isOwnerKnown: boolean, onLate?: () => void): Promise<AccountAnswer> {
  const answer = early ?? ask()
  early = undefined
  let isLate = false
  const tooLate = new Promise<AccountAnswer>((done) => {
    setTimeout(
      () => {
        isLate = true
        done({ check: undefined, isAwaited: true })
      },
      isOwnerKnown ? shortPatience : patience,
    )
  })
  void answer.then(({ check }) => {
    if (!isLate || !onLate || check === undefined) return
    keepForNext(answer)
    onLate()
  })
  return Promise.race([answer, tooLate])
}

async function ask(): Promise<AccountAnswer> {
  try {
    const { user } = await accountRequest('auth/get-session')
    if (!user) return { check: null }
    // On a lent device, the DM's library stays shut.
    if (findLenders().has(user.id)) return { check: user.id }
    const [library, lostAccounts] = await Promise.all([accountRequest('library?brief=1'), findLostAccounts(user.id)])
    return { check: library.user.id, library, lostAccounts }
  } catch (error) {
    // Whatever else went wrong tells nothing of who is signed in.
    const isRefused = error instanceof AccountError && [401, 403].includes(error.status)
    return { check: isRefused ? null : undefined, isAwaited: !getOnlineStatus() }
  }
}

async function findLostAccounts(userId: string): Promise<readonly string[]> {
  const others = deviceOwners().filter((id) => id !== userId)
  if (others.length === 0) return []
  // Whoever can't be asked about stays the owner.
  return accountRequest('lost-accounts', { ids: others }).then(
    ({ ids }) => ids,
    () => [],
  )
}
