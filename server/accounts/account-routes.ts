import { type Context, Hono } from 'hono'
import { bodyLimit } from 'hono/body-limit'
import type { Kysely } from 'kysely'
import {
  characterInput,
  deskRole,
  profileInput,
  recoverInput,
  removeInput,
  shortcutsInput,
  signInInput,
  signUpInput,
} from '#contract/accounts/account-inputs.ts'
import type { AccountOperations } from '#contract/accounts/account-operations.ts'
import { usualBodyLimit } from '#contract/server-functions.ts'
import { parseOrRefuse, refuse } from '#model/base/refusal.ts'
import type { z } from '#model/base/schema.ts'
import { clientAddress, networkOf } from '../client-address.ts'
import type { Schema } from '../database/schema.ts'
import { HttpRefusal } from '../http-refusal.ts'
import type { KeyedHash } from '../keyed-hash.ts'
import type { Settings } from '../settings.ts'
import { addressHeader, type Auth } from './auth.ts'
import { removeCharacter, saveCharacter } from './characters.ts'
import { assertHuman } from './human-check.ts'
import { readLibrary } from './library.ts'
import { countGuess, countRequest, forgetGuesses } from './limits.ts'
import { noteActivity, saveProfile } from './profile.ts'
import { recoverAccount, replaceRecoveryKey } from './recovery.ts'
import { openSession } from './open-session.ts'
import type { Account, AccountReader } from './read-account.ts'
import { readShortcuts, saveShortcuts } from './shortcuts.ts'

/** Requests that one network may send in half an hour; a whole table may sit behind one address. */
const requestLimits = { 'sign-in': 60, 'sign-up': 20, recover: 20, 'recovery-key': 20 }

type Answer<Name extends keyof AccountOperations> = AccountOperations[Name]['out']

export interface AccountService {
  db: Kysely<Schema>
  auth: Auth
  hash: KeyedHash
  readAccount: AccountReader
  settings: Settings
}

/** The account service: everything below /api/account/. */
export function accountRoutes({ db, auth, hash, readAccount, settings }: AccountService): Hono {
  const countFrom = (context: Context, kind: keyof typeof requestLimits) => {
    const network = networkOf(clientAddress(context, settings.trustedProxies))
    return countRequest(db, hash(kind, network), requestLimits[kind])
  }
  const admit = async (context: Context, kind: keyof typeof requestLimits) => {
    await countFrom(context, kind)
    if (settings.humanCheck) await assertHuman(settings.humanCheck.secret, context.req.header('x-captcha-response'))
  }
  const signedIn = async (context: Context): Promise<Account> => {
    const account = await readAccount(context.req.header('authorization'))
    if (!account) throw new HttpRefusal(401, 'Sign in to your account first.')
    return account
  }
  const sessionHeaders = (context: Context) =>
    new Headers({
      'user-agent': (context.req.header('user-agent') ?? '').slice(0, 300),
      [addressHeader]: clientAddress(context, settings.trustedProxies),
    })

  const app = new Hono()
  app.use(
    bodyLimit({
      maxSize: usualBodyLimit,
      onError: () => {
        throw new HttpRefusal(413, 'That is too much to send at once.')
      },
    }),
  )
  app.use(async (context, next) => {
    await next()
    context.header('cache-control', 'no-store')
  })

  app.get('/auth/get-session', async (context) => {
    const account = await readAccount(context.req.header('authorization'))
    return context.json<Answer<'auth/get-session'>>(account ? { user: { id: account.id } } : {})
  })

  app.get('/human-check', (context) => {
    const { siteKey = '' } = settings.humanCheck ?? {}
    return context.json<Answer<'human-check'>>({ required: siteKey !== '', siteKey })
  })

  app.post('/auth/sign-up/email', async (context) => {
    const body = await read(context, signUpInput)
    await admit(context, 'sign-up')
    const headers = sessionHeaders(context)
    const token = await openSession(() => auth.api.signUpEmail({ body, headers, returnHeaders: true }))
    context.header('set-auth-token', token)
    return context.json({})
  })

  app.post('/auth/sign-in/email', async (context) => {
    const body = await read(context, signInInput)
    await admit(context, 'sign-in')
    const guesses = hash('wrong password', body.email)
    await countGuess(db, guesses)
    const headers = sessionHeaders(context)
    const token = await openSession(() => auth.api.signInEmail({ body, headers, returnHeaders: true }))
    await forgetGuesses(db, [guesses])
    context.header('set-auth-token', token)
    return context.json({})
  })

  // Signing out of a session that has ended is no failure: the device has to forget its token all the same.
  app.post('/auth/sign-out', async (context) => {
    const authorization = context.req.header('authorization')
    if (authorization) await auth.api.signOut({ headers: new Headers({ authorization }) })
    return context.json({})
  })

  app.post('/recovery-key', async (context) => {
    const { id } = await signedIn(context)
    await countFrom(context, 'recovery-key')
    return context.json<Answer<'recovery-key'>>({ key: await replaceRecoveryKey(db, id) })
  })

  app.post('/recover', async (context) => {
    const body = await read(context, recoverInput)
    await admit(context, 'recover')
    const guesses = hash('wrong recovery key', body.email)
    await countGuess(db, guesses)
    const key = await recoverAccount(db, body)
    await forgetGuesses(db, [guesses, hash('wrong password', body.email)])
    return context.json<Answer<'recover'>>({ key })
  })

  app.get('/activity', async (context) => {
    await noteActivity(db, (await signedIn(context)).id)
    return context.json({})
  })

  app.get('/library', async (context) =>
    context.json<Answer<'library'>>(await readLibrary(db, await signedIn(context))),
  )

  app.post('/profile', async (context) => {
    const account = await signedIn(context)
    return context.json<Answer<'profile'>>(await saveProfile(db, account, await read(context, profileInput)))
  })

  app.post('/character', async (context) => {
    const { id } = await signedIn(context)
    await saveCharacter(db, id, await read(context, characterInput))
    return context.json({})
  })

  app.post('/remove', async (context) => {
    const { id } = await signedIn(context)
    const removed = await read(context, removeInput)
    if (removed.kind !== 'character') refuse('This is no longer in your library. Refresh the page.')
    await removeCharacter(db, id, removed.id)
    return context.json({})
  })

  app.get('/shortcuts', async (context) => {
    const { id } = await signedIn(context)
    const role = parseOrRefuse(deskRole, context.req.query('role'))
    return context.json<Answer<'shortcuts'>>(await readShortcuts(db, id, role))
  })

  app.post('/shortcuts', async (context) => {
    const { id } = await signedIn(context)
    return context.json<Answer<'shortcuts'>>(await saveShortcuts(db, id, await read(context, shortcutsInput)))
  })
  return app
}

async function read<S extends z.ZodType>(context: Context, schema: S): Promise<z.output<S>> {
  return parseOrRefuse(schema, parseBody(await context.req.text()))
}

function parseBody(text: string): unknown {
  try {
    return JSON.parse(text, withoutNul)
  } catch {
    return refuse('This request is unreadable.')
  }
}

/** What is copied out of a PDF can hold the one character that PostgreSQL doesn't store. */
function withoutNul(_key: string, value: unknown): unknown {
  return typeof value === 'string' ? value.replaceAll('\0', '') : value
}
