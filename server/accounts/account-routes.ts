/*
 * Builds the app that answers the operations of the account contract. For a request, `requests`
 * says which method and path belong to an operation, what its input is and whose account asks; the
 * matching entry in `answers` then does the work, mostly by asking `signedIn` again and handing
 * the account to a function of another module. Sign-up, sign-in and both operations for recovery
 * keys run through `hashed`, which admits first and then waits for a turn in the one shared queue.
 * Guesses follow a fixed order: the request is counted, the human check asked, the guess counted,
 * the secret tried, and the count forgotten if it was right.
 */
import { hashPassword } from 'better-auth/crypto'
import { type Context, Hono } from 'hono'
import { accountOperations } from '#contract/accounts/account-operations.ts'
import { type Answers, answerOperations, type Requests } from '../answer-operations.ts'
import { clientAddress, networkAt } from '../client-address.ts'
import { FewAtATime } from '../few-at-a-time.ts'
import { sameSecret } from '../rooms/credentials.ts'
import { linkSeat } from '../rooms/link-seat.ts'
import { resumeSeat } from '../rooms/resume-seat.ts'
import { lastReportedAt } from '../staff/community-reports.ts'
import { readNotices } from '../staff/members.ts'
import { changeTestMode } from '../rooms/test-rooms.ts'
import type { RoomService } from '../rooms/room-service.ts'
import type { Workers } from '../workers/workers.ts'
import type { AccountService } from './account-service.ts'
import { addressHeader } from './auth.ts'
import { saveCharacter } from './characters.ts'
import { awardLoot, awardXp } from './encounters/award-kept.ts'
import { deviceProof } from './device-proof.ts'
import {
  concludeKept,
  createKept,
  listEncounters,
  readEncounter,
  readEncounterLog,
  removeKept,
  rollInEncounter,
  saveKept,
  startKept,
} from './encounters/encounters.ts'
import { assertHuman } from './human-check.ts'
import { countGuess, countRequest, forgetGuesses } from './limits.ts'
import { noteActivity, saveProfile } from './profile.ts'
import { recoverAccount, replaceRecoveryKey } from './recovery.ts'
import { openFirstSession, openSessionByPassword } from './open-session.ts'
import { assertOwner } from './read-account.ts'
import { assignCharacter, readImports, reviewImport } from './sheets/assignments.ts'
import {
  listSheets,
  readDetail,
  readLog,
  readRollPolicy,
  rollForSheet,
  saveSheet,
  setRollPolicy,
} from './sheets/sheets.ts'
import { libraryAnswers } from './library-answers.ts'
import { copyAnswers } from './copies/copy-answers.ts'
import { reportAnswers } from './reports/report-answers.ts'
import { communityAnswers } from '../community/community-answers.ts'
import { staffAnswers } from '../staff/staff-answers.ts'
import { monitorAnswers } from '../monitor/monitor-answers.ts'
import { readShortcuts, saveShortcuts } from './shortcuts.ts'

/** Requests that one network may send in half an hour; a whole table may sit behind one address. */
const requestLimits = { 'sign-in': 60, 'sign-up': 200, recover: 20, 'recovery-key': 20 }

/** What somebody sends who isn't signed in. */
const openToAll = new Set<string>([
  'POST auth/sign-up/email',
  'POST auth/sign-in/email',
  'POST auth/sign-out',
  'POST recover',
] satisfies (keyof typeof accountOperations)[])

/**
 * A hash takes a tenth of a second on one of the four threads on which answers are packed and files are read, too: half of
 * them stay free. Networks take turns.
 */
const hashings = new FewAtATime(2)

/** The account service: everything below /api/account/. */
export function accountRoutes(service: AccountService, rooms: RoomService | Workers): Hono {
  const { db, auth, hash, readAccount, signedIn, settings } = service
  // The kind is part of what is hashed, so each kind has its own count for a network: 20 tries at
  // `recover` use up nothing of the 60 for `sign-in`.
  const countFrom = (context: Context, kind: keyof typeof requestLimits) =>
    countRequest(db, hash(kind, networkAt(context, settings.trustedProxies)), requestLimits[kind])
  /**
   * An answer for which something is hashed. `admit` comes before its turn: it may ask a service outside, and nobody else
   * should wait for that.
   */
  const hashed =
    <Input, Admitted, Output>(
      admit: (input: Input, context: Context) => Promise<Admitted>,
      answer: (input: Input, context: Context, admitted: Admitted) => Promise<Output>,
    ) =>
    async (input: Input, context: Context) => {
      // Whoever is refused here throws before a turn is taken, so a refusal never occupies one of
      // the two places. What `admit` found out goes on to `answer`, which needn't look it up
      // again.
      const admitted = await admit(input, context)
      return hashings.run(networkAt(context, settings.trustedProxies), () => answer(input, context, admitted))
    }
  // Without the setting everybody passes, and the header isn't even read.
  const assertHumanIn = async (context: Context) => {
    if (settings.humanCheck) await assertHuman(settings.humanCheck.secret, context.req.header('x-captcha-response'))
  }
  /**
   * Admits a guess at an account's password or recovery key, and gives back under what it counts. Devices that have signed in to
   * the account before are counted by themselves: neither their network nor others who guess hold them up.
   */
  const admitGuess = async (
    context: Context,
    kind: 'sign-in' | 'recover',
    { email, deviceProofs = [] }: { email: string; deviceProofs?: string[] },
  ) => {
    // The proof depends on the account's address and, as a recovery changes it, on the password
    // that counts. It is needed here for comparing and later for the answer.
    const proof = await deviceProof(db, hash, email)
    // A device may send proofs of several accounts: one that fits is enough, and the others do no
    // harm. Without any, the device counts as unknown.
    const isKnown = deviceProofs.some((given) => sameSecret(given, proof))
    // A known device gets the same limit, but under its proof instead of its network. So it goes
    // on when the network has used up its 60 sign-ins, and is still held to 60 of its own.
    if (isKnown) await countRequest(db, hash(kind, proof), requestLimits[kind])
    else await countFrom(context, kind)
    // After the count, so that a network over its limit is refused before the check has any work
    // with it.
    await assertHumanIn(context)
    // Wrong passwords and wrong recovery keys count apart. Under the address all unknown devices
    // share one count, wherever they are; a known device has its own under the proof, which wrong
    // tries of others don't fill.
    const guesses = hash(kind === 'sign-in' ? 'wrong password' : 'wrong recovery key', isKnown ? proof : email)
    return { guesses, proof }
  }
  // Built anew, so that the sign-in library sees these two headers and nothing else that the
  // client sent. The address is worked out with the trusted proxies, and the browser's name is cut
  // at 300 characters.
  const sessionHeaders = (context: Context) =>
    new Headers({
      'user-agent': (context.req.header('user-agent') ?? '').slice(0, 300),
      [addressHeader]: clientAddress(context, settings.trustedProxies),
    })

  // The third parameter of a handler, `rooms`, hides the one of `accountRoutes`: handlers work
  // with the rooms that they are handed, which need not be the service passed in above.
  const answers: Answers<typeof accountOperations> = {
    'GET auth/get-session': {
      here: async (_, context) => {
        // Reads the account without insisting on one: a missing or ended session gives an empty
        // answer here, where `signedIn` would refuse.
        const account = await readAccount(context.req.header('authorization'))
        return account ? { user: { id: account.id, name: account.name } } : {}
      },
    },

    'GET human-check': {
      here: async () => {
        // Without the setting there is no key and `required` is false, which agrees with
        // `assertHumanIn`: it asks for nothing then.
        const { siteKey = '' } = settings.humanCheck ?? {}
        return { required: siteKey !== '', siteKey }
      },
    },

    'POST auth/sign-up/email': {
      here: hashed(
        async (_, context) => {
          // Same order as in `admitGuess`: counting may refuse before the human check is asked.
          await countFrom(context, 'sign-up')
          await assertHumanIn(context)
        },
        async (body, context) => {
          const headers = sessionHeaders(context)
          // Before it is written down with other things: nobody else could write to an embedded database meanwhile.
          const password = await hashPassword(body.password)
          // The hash stands after the spread and so replaces the plain password of the body. It is
          // handed over as a function because `openFirstSession` has to run the sign-up itself.
          const signUp = () => auth.api.signUpEmail({ body: { ...body, password }, headers, returnHeaders: true })
          const token = await openFirstSession(signUp)
          context.header('set-auth-token', token)
          return { deviceProof: await deviceProof(db, hash, body.email) }
        },
      ),
    },

    'POST auth/sign-in/email': {
      here: hashed(
        (body, context) => admitGuess(context, 'sign-in', body),
        async ({ email, password }, context, { guesses, proof }) => {
          // Counted before the password is tried, so that guesses sent at the same moment can't
          // all slip through before the first is found wrong. A right one is taken back below.
          await countGuess(db, guesses)
          const headers = sessionHeaders(context)
          // Only these two fields go on to the library; the device proofs of the body have done
          // their work in `admitGuess`.
          const signIn = () => auth.api.signInEmail({ body: { email, password }, headers, returnHeaders: true })
          // Refuses, too, when a recovery has changed the password while this sign-in was under
          // way.
          const token = await openSessionByPassword(db, email, signIn)
          // Reached only after a right password, as a wrong one throws above. Without this, right
          // sign-ins would add up and hold up their own account.
          await forgetGuesses(db, [guesses])
          context.header('set-auth-token', token)
          return { deviceProof: proof }
        },
      ),
    },

    // Signing out of a session that has ended is no failure: the device has to forget its token all the same.
    'POST auth/sign-out': {
      here: async (_, context) => {
        const authorization = context.req.header('authorization')
        if (authorization) await auth.api.signOut({ headers: new Headers({ authorization }) })
        return {}
      },
    },

    'POST recovery-key': {
      here: hashed(
        async (_, context) => {
          // Before the count: whoever has no session is refused without using up the 20 tries of
          // the network.
          const account = await signedIn(context)
          await countFrom(context, 'recovery-key')
          return account
        },
        async (_, __, account) => ({ key: await replaceRecoveryKey(db, account) }),
      ),
    },

    'POST recover': {
      here: hashed(
        (body, context) => admitGuess(context, 'recover', body),
        async (body, _, { guesses }) => {
          // As with sign-in, the try counts before the key is compared, and is forgotten only if
          // the recovery succeeds.
          await countGuess(db, guesses)
          const key = await recoverAccount(db, body)
          // The wrong passwords counted under the address go as well, so that the new password can
          // be used at once on any device. Those under the old proof need no care, since the proof
          // changes with the password.
          await forgetGuesses(db, [guesses, hash('wrong password', body.email)])
          // Worked out afresh: the proof from `admitGuess` belongs to the old password and would
          // no longer make this device known.
          return { key, deviceProof: await deviceProof(db, hash, body.email) }
        },
      ),
    },

    'GET activity': async (_, context) => {
      const account = await signedIn(context)
      await noteActivity(db, account.id)
      // Only the first notice matters here, and only its time is told; without one the field is
      // left out.
      const [notice] = await readNotices(db, account.id)
      const reportedAt = await lastReportedAt(db, account)
      // A new password by recovery ends all sessions: who has one knew the password that counts.
      return {
        deviceProof: await deviceProof(db, hash, account.email),
        ...(notice && { noticeAt: notice.created_at }),
        ...(reportedAt && { reportedAt }),
      }
    },

    'POST lost-accounts': async ({ ids }, context) => {
      // The account itself isn't needed: the call is there to refuse strangers, who could
      // otherwise ask which accounts exist.
      await signedIn(context)
      const found = await db.selectFrom('user').select('id').where('id', 'in', ids).execute()
      const known = new Set(found.map(({ id }) => id))
      // Keeps the order of the question: of the ids a, b and c, with only b found, a and c come
      // back.
      return { ids: ids.filter((id) => !known.has(id)) }
    },

    'POST profile': async (profile, context) => saveProfile(db, await signedIn(context), profile),

    'POST character': async (character, context) => {
      await saveCharacter(db, (await signedIn(context)).id, character)
      return {}
    },

    'POST link': async (link, context, rooms) => {
      await linkSeat(rooms, await signedIn(context), link)
      return {}
    },

    'POST resume': async (input, context, rooms) => resumeSeat(rooms, await signedIn(context), input),

    'GET shortcuts': async ({ role }, context) => readShortcuts(db, (await signedIn(context)).id, role),

    'POST shortcuts': async (shortcuts, context) => saveShortcuts(db, (await signedIn(context)).id, shortcuts),

    'POST owner/test-mode': async (input, context, rooms) => {
      const account = await signedIn(context)
      // Has to come before the change, since being signed in is not enough here.
      assertOwner(account)
      return changeTestMode(rooms, account, input)
    },

    'GET sheets': async (_, context, rooms) => listSheets(rooms, await signedIn(context)),
    'POST sheets/detail': async ({ id }, context, rooms) => readDetail(rooms, await signedIn(context), id),
    'POST sheets/save': async (input, context, rooms) => saveSheet(rooms, await signedIn(context), input),
    'POST sheets/assign': async (input, context, rooms) => assignCharacter(rooms, await signedIn(context), input),
    'POST sheets/roll': async (input, context, rooms) => rollForSheet(rooms, await signedIn(context), input),
    'POST sheets/log': async (input, context, rooms) => readLog(rooms, await signedIn(context), input),
    'POST sheets/campaign': async ({ code }, context, rooms) => readRollPolicy(rooms, await signedIn(context), code),
    'POST sheets/policy': async (input, context, rooms) => {
      await setRollPolicy(rooms, await signedIn(context), input)
      return {}
    },
    'POST sheets/imports': async ({ code }, context, rooms) => ({
      requests: await readImports(rooms, await signedIn(context), code),
    }),
    'POST sheets/review-import': async (input, context, rooms) => {
      await reviewImport(rooms, await signedIn(context), input)
      return {}
    },

    'GET encounters': async (_, context) => listEncounters(db, await signedIn(context)),
    'POST encounters/create': async (input, context) => createKept(db, await signedIn(context), input),
    'POST encounters/detail': async ({ id }, context, rooms) => readEncounter(rooms, await signedIn(context), id),
    'POST encounters/save': async (input, context) => saveKept(db, await signedIn(context), input),
    'POST encounters/start': async (input, context, rooms) => startKept(rooms, await signedIn(context), input),
    'POST encounters/conclude': async (input, context, rooms) => concludeKept(rooms, await signedIn(context), input),
    'POST encounters/remove': async ({ id }, context) => {
      await removeKept(db, await signedIn(context), id)
      return {}
    },
    'POST encounters/award': async (input, context, rooms) => awardLoot(rooms, await signedIn(context), input),
    'POST encounters/award-xp': async (input, context, rooms) => awardXp(rooms, await signedIn(context), input),
    'POST encounters/roll': async (input, context) => rollInEncounter(db, await signedIn(context), input),
    'POST encounters/log': async (input, context) => readEncounterLog(db, await signedIn(context), input),

    ...libraryAnswers(service),
    ...copyAnswers(service),
    ...reportAnswers(service),
    ...communityAnswers(service),
    ...staffAnswers(service),
    ...monitorAnswers(service),
  }

  const app = new Hono()
  app.use(async (context, next) => {
    await next()
    // Set once the answer exists, for whatever operation gave it: answers carry tokens, recovery
    // keys and private data, which no cache may keep.
    context.header('cache-control', 'no-store')
  })
  const requests: Requests = {
    route(name) {
      // 'POST auth/sign-in/email' becomes the method 'POST' and the path '/auth/sign-in/email'.
      const [method = '', path = ''] = name.split(' ')
      return { method, path: `/${path}` }
    },
    async admit(name, context) {
      // Every GET passes here without a session, so a GET that needs an account has to call
      // `signedIn` in its own handler, as 'GET activity' does.
      const isOpen = context.req.method === 'GET' || openToAll.has(name)
      // On an open operation a valid token still names its account; without one the account stays
      // undefined instead of the request being refused.
      const account = await (isOpen ? readAccount(context.req.header('authorization')) : signedIn(context))
      return { account: account?.id }
    },
    mostOfStranger: 64_000,
    // A GET has its input in the address. Where the query and the path use the same name, the path
    // wins, as it is spread last.
    read: ({ req }, sent) => (req.method === 'GET' ? { ...req.query(), ...req.param() } : sent),
  }
  answerOperations(app, accountOperations, answers, requests, rooms)
  return app
}
