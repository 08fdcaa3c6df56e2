import { resolve } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { Hono } from 'hono'
import { compress } from 'hono/compress'
import { cors } from 'hono/cors'
import { etag } from 'hono/etag'
import { secureHeaders } from 'hono/secure-headers'
import { seatHeader, serverHeader } from '#contract/call-server.ts'
import { createOpen5eReader } from '#contract/open-rules/open5e.ts'
import { serverFunctions } from '#contract/server-functions.ts'
import { refuse } from '#model/base/refusal.ts'
import { deleteUnfinishedCopy } from './accounts/copies/kept-copies.ts'
import { startAccounts } from './accounts/start-accounts.ts'
import { startCleaning } from './cleaning.ts'
import { networkAt } from './client-address.ts'
import { readPortrait } from './community/portraits.ts'
import { assertUnicode, awaitDatabase, compareClocks, connectDatabase } from './database/connect.ts'
import { migrateDatabase, readDataName } from './database/migrate.ts'
import { FewAtATime } from './few-at-a-time.ts'
import { refusalOf, RestrictedAccount, statusOf } from './http-refusal.ts'
import { HeldBytes, holdRequests } from './held-bytes.ts'
import { keyedHash } from './keyed-hash.ts'
import type { RulesFault } from './monitor/components.ts'
import { Monitor } from './monitor/monitor.ts'
import { rulesOperations } from './open-rules/rules-operations.ts'
import { releaseIdentityPath } from './pages.ts'
import { isSecure } from './reach.ts'
import { assertSharedSecret, readServerSecret } from './secret.ts'
import { admitRequests, admitSenders } from './rooms/admit-request.ts'
import { deleteForgottenSeat } from './rooms/forget-seats.ts'
import { readAhead, readRoomImage } from './rooms/read-room.ts'
import { provenSeat } from './rooms/proven-seats.ts'
import { roomOperations } from './rooms/room-operations.ts'
import { startRooms } from './rooms/room-service.ts'
import { deleteForgottenRooms } from './rooms/store/delete-forgotten-rooms.ts'
import { deleteGoneRecords } from './rooms/store/delete-gone-records.ts'
import { packEndedSession } from './rooms/store/ended-sessions.ts'
import { deleteUnusedMapAsset } from './rooms/store/map-assets.ts'
import { giveUpUnfinishedRooms } from './rooms/store/new-rooms.ts'
import { deleteUnusedImage } from './rooms/store/room-images.ts'
import { nameUnsentTurn } from './rooms/unsent-turns.ts'
import { roomCounter } from './staff/count-rooms.ts'
import { letRestGoBy } from './request-bodies.ts'
import { sendJson, sendText } from './send-answer.ts'
import { answerServerFunctions } from './server-functions.ts'
import type { Settings } from './settings.ts'
import { large, Workers } from './workers/workers.ts'

export interface RunningApp {
  app: Hono
  readAhead(codes: readonly string[]): Promise<void>
  close(): Promise<void>
}

/** What our own pages send from another origin: the phone's web view, an older address. */
const allowedHeaders = [
  'accept',
  'authorization',
  'content-encoding',
  'content-type',
  'x-captcha-response',
  'x-coinreckon-tabletop',
  seatHeader,
]

/** Where nothing was built, as in development, the website's pictures are still where they come from. */
const unbuiltWebsite = resolve(import.meta.dirname, '../public')

/** Reading one takes as long. */
const betweenPortraits = 3

interface AppOptions {
  /** Whether others work on campaigns, so that none of them holds up this process. */
  hasWorkers?: boolean
  /** This is such a worker: the server looks after the data, and keeps the monitor. */
  worker?: {
    countsRooms: boolean
    noteRules: (fault?: RulesFault) => void
  }
}

/** Everything that the server answers but the pages themselves: the same application in development and production. */
export async function startApp(
  settings: Settings,
  website = unbuiltWebsite,
  { hasWorkers = false, worker }: AppOptions = {},
): Promise<RunningApp> {
  const secret = settings.secret ?? (await readServerSecret(settings.dataFolder))
  const database = await connectDatabase(settings.databaseUrl)
  const { db } = database
  if (!worker) {
    await awaitDatabase(db)
    await assertUnicode(database)
    await compareClocks(database)
    await migrateDatabase(db)
    await assertSharedSecret(db, secret)
  }
  const hash = keyedHash(secret)
  const monitor = new Monitor(database, { dataFolder: settings.dataFolder, website })
  if (!worker) monitor.start()
  // Where others work on campaigns, nothing here can open one.
  const rooms = hasWorkers
    ? new Workers({ ...settings, secret }, monitor.noteRules)
    : startRooms(db, hash, { triesFirst: worker && database.type === 'sqlite' })
  if (rooms instanceof Workers) {
    // The one that was changed last: its table may be the only one, and is the likeliest to wait for this server.
    const open = db.selectFrom('room').select('code').where('closed', '=', 0)
    const played = await open.orderBy('revision', 'desc').limit(1).executeTakeFirst()
    if (played) rooms.begin(played.code)
  }
  const accounts = startAccounts(database, rooms, secret, settings, monitor)
  const { readAccount } = accounts
  const steps = [
    accounts.clean,
    () => deleteGoneRecords(db),
    () => giveUpUnfinishedRooms(db),
    deleteForgottenRooms(db),
    () => deleteForgottenSeat(db),
    () => deleteUnusedImage(db),
    () => deleteUnusedMapAsset(db),
    () => deleteUnfinishedCopy(db),
    monitor.cleaned,
  ]
  const cleaning = startCleaning(worker ? [] : steps)
  // What earlier versions wrote may take hours.
  const renewing = startCleaning(worker ? [] : [() => packEndedSession(db), () => nameUnsentTurn(db)], {
    isUrgent: true,
  })
  const countsRooms = !(rooms instanceof Workers) && worker?.countsRooms !== false
  const counting = startCleaning(countsRooms ? [roomCounter(rooms)] : [], { pauseBetween: 60_000 })

  const app = new Hono().use(letRestGoBy)
  // Of what is large, workers pass on less when they pack it. For everything else they have no time.
  for (const path of ['/api/*', '/_serverFn/*']) app.use(path, compress(worker && { threshold: large }))
  // What is packed while it is sent doesn't tell any more how long it is.
  app.use(holdRequests(new HeldBytes(), settings.trustedProxies))
  // Pages of the phone's application have another origin. It stands first, or the headers below would win.
  app.use('/api/portrait/*', async (context, next) => {
    await next()
    context.header('cross-origin-resource-policy', 'cross-origin')
  })
  const forFiles = {
    xFrameOptions: false,
    strictTransportSecurity: false,
    // Only browsers that can't run the application know these.
    xDownloadOptions: false,
    xPermittedCrossDomainPolicies: false,
    xXssProtection: false,
    // These are read from a page alone, and the first screen loads hundreds of scripts that are hardly longer than them.
    referrerPolicy: false,
    xDnsPrefetchControl: false,
    crossOriginOpenerPolicy: false,
    originAgentCluster: false,
  }
  const fileHeaders = secureHeaders(forFiles)
  const pageHeaders = secureHeaders({
    ...forFiles,
    // The site itself may know which of its pages somebody comes from.
    referrerPolicy: 'same-origin',
    xDnsPrefetchControl: true,
    // Over plain http, browsers ignore these two and complain on every page.
    crossOriginOpenerPolicy: isSecure(settings),
    originAgentCluster: isSecure(settings),
  })
  app.use((context, next) => (context.req.path.startsWith('/assets/') ? fileHeaders : pageHeaders)(context, next))
  app.use('/api/*', monitor.count)
  app.use('/_serverFn/*', monitor.count)
  const fromOtherOrigins = cors({
    origin: settings.allowedOrigins,
    allowHeaders: allowedHeaders,
    exposeHeaders: ['set-auth-token', serverHeader],
    maxAge: 86_400,
  })
  // What workers answer, the server gives to pages.
  for (const path of worker ? [] : ['/api/*', '/_serverFn/*', releaseIdentityPath]) app.use(path, fromOtherOrigins)
  // PostgreSQL knows every character but this one, and would fail over it. What is posted loses it on the way in.
  app.use('/api/*', ({ req }, next) => (req.url.includes('%00') ? refuse('This address is unreadable.') : next()))
  const admit = admitRequests(settings, hash)
  app.use('/api/*', admit)
  const readRules = monitor.watchRules(createOpen5eReader(settings.openRules.origin), worker?.noteRules)
  const answers = {
    ...roomOperations({ db, hash }, readAccount, settings),
    ...rulesOperations(settings.openRules, readRules),
  }
  const ownName = await readDataName(db)
  app.use('/_serverFn/*', async (context, next) => {
    await next()
    context.header(serverHeader, ownName)
  })
  const admission = { before: admit, rooms, admit: admitSenders(hash, readAccount) }
  app.route('/', answerServerFunctions(serverFunctions, answers, admission))
  app.get('/api/room-image/:code/:fingerprint', async (context) => {
    const token = context.req.header(seatHeader) ?? ''
    const { code, fingerprint } = context.req.param()
    if (rooms instanceof Workers) return rooms.answer(provenSeat(hash, context) ?? {}, context)
    const image = await readRoomImage(rooms, { code, fingerprint, token })
    // A guest leaves nothing on the device, and others keep pictures themselves.
    return sendText(context, image, { 'content-type': 'text/plain; charset=UTF-8', 'cache-control': 'no-store' })
  })
  // Anybody may ask for them, and each is read whole: one after the other, and networks take turns.
  const portraits = new FewAtATime(1)
  app.get('/api/portrait/:name', etag(), async (context) => {
    const name = context.req.param('name')
    const portrait = await portraits.run(networkAt(context, settings.trustedProxies), async () => {
      const read = await readPortrait(db, hash, name)
      // Node takes in one new connection between two pieces of work: those of everybody else would wait for a thousand.
      await pause(betweenPortraits)
      return read
    })
    return context.body(portrait.bytes, 200, {
      etag: `"${name}"`,
      'content-length': String(portrait.bytes.length),
      'content-type': portrait.type,
      // Browsers keep it, but ask each time whether it may still be seen.
      'cache-control': 'private, no-cache',
    })
  })
  app.route('/api/account', accounts.routes)
  app.all('/api/*', (context) => sendJson(context, { error: 'There is nothing at this address.' }, 404))
  app.onError((error, context) => {
    const refusal = refusalOf(error, 'A request failed')
    const accountId = refusal instanceof RestrictedAccount ? refusal.accountId : undefined
    return sendJson(context, { error: refusal.message, accountId }, statusOf(refusal))
  })
  return {
    app,
    async readAhead(codes) {
      if (!(rooms instanceof Workers)) await readAhead(rooms, codes)
    },
    async close() {
      if (rooms instanceof Workers) await rooms.close()
      await Promise.all([cleaning.close(), renewing.close(), counting.close(), monitor.close()])
      await db.destroy()
    },
  }
}
