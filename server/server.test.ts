import { mkdir, mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises'
import { BlockList } from 'node:net'
import { networkInterfaces, tmpdir } from 'node:os'
import { join } from 'node:path'
import { Hono } from 'hono'
import { afterAll, beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest'
import { callServer, proxyLimit, serverFunctionPath } from '#contract/call-server.ts'
import { answers, type InputOf, takes } from '#contract/operation.ts'
import { isPublicPage, notFoundHead, pages } from '#contract/pages.ts'
import { refuse } from '#model/base/refusal.ts'
import { z } from '#model/base/schema.ts'
import type { Answers } from './answer-operations.ts'
import { connectDatabase } from './database/connect.ts'
import { migrateDatabase } from './database/migrate.ts'
import { HeldBytes, holdRequests } from './held-bytes.ts'
import { HttpRefusal } from './http-refusal.ts'
import { readPageFiles } from './page-files.ts'
import { pagePolicy } from './page-policy.ts'
import { releaseIdentityPath, servePages, withHead } from './pages.ts'
import type { RoomService } from './rooms/room-service.ts'
import { readServerSecret } from './secret.ts'
import { answerServerFunctions } from './server-functions.ts'
import { addressForOthers, addressToOpen, reachWarning, secureAddress, toldToHost } from './reach.ts'
import { readSettings } from './settings.ts'
import { certificateFiles } from './testing/certificates.ts'

let folder = ''
beforeAll(async () => {
  folder = await mkdtemp(join(tmpdir(), 'coinreckoner-'))
})
afterAll(() => rm(folder, { recursive: true }))

describe('settings', () => {
  test.each([
    [{ PORT: 'eighty' }, 'The setting PORT must be a port number from 0 to 65535, not "eighty".'],
    [
      { PUBLIC_URL: 'campaigns' },
      'The setting PUBLIC_URL must be an address without a path, such as https://campaigns.example, not "campaigns".',
    ],
    [{ PUBLIC_URL: 'https://a.example/club' }, 'The setting PUBLIC_URL must be an address without a path'],
    [{ DATABASE_URL: 'mysql://here' }, 'The setting DATABASE_URL must begin with "file:" or "postgres:".'],
    [{ TLS_CERT: '/cert.pem' }, 'TLS_CERT and TLS_KEY belong together: set both or neither.'],
    [{ TURNSTILE_SECRET: 'x' }, 'TURNSTILE_SECRET and TURNSTILE_SITE_KEY belong together: set both or neither.'],
    [{ TLS_CERT: '/no.pem', TLS_KEY: '/no.key' }, "The certificate file /no.pem doesn't exist."],
    [
      { TLS_CERT: 'README.md', TLS_KEY: 'README.md' },
      'The files README.md and README.md are no certificate with its key.',
    ],
  ])('%o are refused in one sentence', (variables, sentence) => expect(() => readSettings(variables)).toThrow(sentence))

  test.each([
    [{}, '127.0.0.1', 'http://127.0.0.1:80'],
    [{ HOST: '::1' }, '::1', 'http://[::1]:80'],
    [{ HOST: '0.0.0.0' }, '0.0.0.0', 'http://127.0.0.1:80'],
    [{ HOST: '0.0.0.0', PUBLIC_URL: 'https://a.example/' }, '0.0.0.0', 'https://a.example'],
  ])('with %j, this machine opens %s at %s', (variables, address, site) =>
    expect(addressToOpen(readSettings(variables), { address, family: '', port: 80 })).toBe(site),
  )

  test('a page that was opened by this machine’s own name invites others to the one that they can reach', async () => {
    const invitesTo = (variables: Record<string, string>, opened: string) =>
      addressForOthers(readSettings(variables), new URL(opened))
    const everywhere = { HOST: '0.0.0.0' }
    const own = Object.values(networkInterfaces()).flatMap((all = []) => all.map(({ address }) => address))
    const known = await invitesTo(everywhere, 'http://127.0.0.1:5300/share')
    expect([...own, 'localhost'].map((name) => `http://${name}:5300`)).toContain(known)
    expect(await invitesTo(everywhere, 'http://0.0.0.0:5300/')).toBe(known)
    expect(await invitesTo({ PUBLIC_URL: 'https://a.example' }, 'http://localhost:5300/')).toBe('https://a.example')
    expect(await invitesTo(everywhere, 'http://192.0.2.7:5300/')).toBeUndefined()
    expect(await invitesTo({}, 'http://127.0.0.1:5300/')).toBe('')
  })

  test('with a certificate, this machine stays where its campaigns are, and others are led to https', async () => {
    const settings = readSettings({ HOST: '0.0.0.0', ...certificateFiles() })
    const own = addressToOpen(settings, { address: '0.0.0.0', family: '', port: 5300 })
    expect(own).toBe('http://127.0.0.1:5300')
    expect(await addressForOthers(settings, new URL(own))).toBe('https://club.example:5300')
    const asked = [`${own}/party`, 'http://192.0.2.7:5300/party?x=1', 'https://192.0.2.7:5300/party']
    expect(asked.map((url) => secureAddress(settings, url))).toEqual([
      undefined,
      'https://club.example:5300/party?x=1',
      undefined,
    ])
  })

  test('whoever starts the server hears that its certificate ends, or is for another name', async () => {
    const told = async (variables: Record<string, string>) =>
      (await toldToHost(readSettings({ ...certificateFiles(), ...variables }), 'https://192.0.2.7:5300')).slice(1)
    expect(await told({ PUBLIC_URL: 'https://club.example' })).toEqual([])
    expect(await told({})).toEqual([expect.stringContaining("isn't for 192.0.2.7. Set PUBLIC_URL")])
    vi.useFakeTimers({ now: new Date('2126-12-01'), toFake: ['Date'] })
    onTestFinished(() => void vi.useRealTimers())
    expect(await told({ PUBLIC_URL: 'https://club.example' })).toEqual([expect.stringContaining('ends on 2126-12-05')])
  })

  test('only a plain address that others reach needs a warning', () => {
    const warns = (variables: Record<string, string | undefined>) => reachWarning(readSettings(variables)) !== undefined
    expect([{}, { HOST: '0.0.0.0' }, { HOST: '0.0.0.0', PUBLIC_URL: 'https://a.example' }].map(warns)).toEqual([
      false,
      true,
      false,
    ])
  })
})

test('the secret is made once, for its owner only', async () => {
  const [first, again] = await Promise.all([readServerSecret(folder), readServerSecret(folder)])
  expect(first).toMatch(/^[0-9a-f]{64}$/)
  expect(again).toBe(first)
  expect(((await stat(join(folder, 'secret'))).mode & 0o777).toString(8)).toBe('600')
  expect(await readFile(join(folder, 'secret'), 'utf8')).toBe(first)
})

test('a secret that the disk had no room for is made at the next start', async () => {
  await writeFile(join(folder, 'secret'), '')
  expect(await readServerSecret(folder)).toMatch(/^[0-9a-f]{64}$/)
})

test('a folder that can’t be made is refused at once', async () => {
  await expect(readServerSecret('/proc/club/data')).rejects.toThrow("mkdir '/proc/club'")
})

test('only its owner reads the database', async () => {
  const { db } = await connectDatabase(`file:${join(folder, 'private.db')}`)
  await migrateDatabase(db)
  const modes = ['private.db', 'private.db-wal'].map(async (file) => (await stat(join(folder, file))).mode & 0o777)
  expect(await Promise.all(modes)).toEqual([0o600, 0o600])
  await db.destroy()
})

test.each(['postgres://ann:pass#word@host/club', 'postgres://ann:pass/word@host/club'])(
  'the address %s is refused in a sentence without its password',
  (url) => expect(connectDatabase(url)).rejects.toThrow(/^The setting DATABASE_URL must be .* write # as %23/),
)

test('a migration runs once, however often the server starts', async () => {
  const runs: string[] = []
  const migrations = { '001-first': { up: () => Promise.resolve(void runs.push('first')) } }
  for (let start = 0; start < 2; start += 1) {
    const { db } = await connectDatabase(`file:${join(folder, 'test.db')}`)
    await migrateDatabase(db, migrations)
    await db.destroy()
  }
  expect(runs).toEqual(['first'])
})

describe('server functions', () => {
  const operations = {
    rename: takes(z.object({ name: z.string().trim().max(60) }), 100).answers<string>(),
    close: answers<null>(),
    fail: answers<null>(),
  }
  const given: Answers<typeof operations> = {
    rename: async ({ name }) => name,
    close: () => refuse('This room is closed.'),
    fail: () => Promise.reject(new TypeError('secret detail')),
  }
  const app = answerServerFunctions(operations, given, {
    rooms: {} as RoomService,
    before: holdRequests(new HeldBytes(), new BlockList()),
  })
  const call = <Name extends keyof typeof operations>(name: Name, data: InputOf<(typeof operations)[Name]>) =>
    callServer<Name, typeof operations>(name, data, async (path, init) => app.request(path, init))

  test('are given what their schema read, and refuse the rest with its sentence', async () => {
    expect(await call('rename', { name: ' The Sunken Keep ' })).toBe('The Sunken Keep')
    const broken = async (name: unknown) => call('rename', { name: name as string })
    await expect(broken(7)).rejects.toThrow('"name" must be text.')
    await expect(broken('x'.repeat(61))).rejects.toThrow('"name" can have at most 60 characters.')
    await expect(broken('x'.repeat(100))).rejects.toThrow('That is too much to send at once.')
  })

  test('say so when a proxy lets nothing as large through, so that it isn’t sent for ever', async () => {
    const proxy = async () => new Response('<h1>Request Entity Too Large</h1>', { status: 413 })
    const asked = callServer<'rename', typeof operations>('rename', { name: 'x' }, proxy)
    await expect(asked).rejects.toMatchObject({ status: 413, message: proxyLimit })
  })

  test('open no campaign where the server itself answers: the types see to that', () => {
    // @ts-expect-error Only a worker's answer is given the rooms.
    const opened: Answers<typeof operations>['close'] = { here: async (_, __, rooms: RoomService) => rooms && null }
    expect(opened).toHaveProperty('here')
  })

  test('refuse in their own words and keep their faults to themselves', async () => {
    await expect(call('close', {})).rejects.toThrow('This room is closed.')
    const log = vi.spyOn(console, 'error').mockReturnValue()
    await expect(call('fail', {})).rejects.toThrow('The server could not do this. Try again in a moment.')
    expect(log).toHaveBeenCalledOnce()
    log.mockRestore()
    const unknown = await app.request(serverFunctionPath('rebuild'), { method: 'POST' })
    expect([unknown.status, await unknown.json()]).toEqual([
      404,
      { message: expect.stringContaining('Reload the page') },
    ])
  })
})

test('a browser keeps the files of a build for ever, but asks anew which build is online', async () => {
  await mkdir(join(folder, 'assets'))
  for (const file of ['index.html', 'notify-sw.js', 'assets/page-1a2b3c4d.js']) await writeFile(join(folder, file), '')
  const app = new Hono()
  await servePages(app, folder, readSettings({}))
  const lifetime = async (path: string) => (await app.request(path)).headers.get('cache-control')
  expect(await lifetime('/assets/page-1a2b3c4d.js')).toContain('immutable')
  expect([await lifetime(releaseIdentityPath), await lifetime('/notify-sw.js')]).toEqual(['no-cache', 'no-cache'])
  // What was built meanwhile belongs to another shell than the one that this server gives.
  await writeFile(join(folder, 'notify-sw.js'), 'const build = "next"')
  expect(await (await app.request('/notify-sw.js')).text()).toBe('')
})

test('a page of the website names its own files, and no other page’s', () => {
  const manifest = {
    'index.html': { file: 'main.js', css: ['main.css'], imports: ['src/app/start-app.tsx'] },
    'src/app/start-app.tsx': { file: 'start.js', imports: ['index.html', '_icon.js'] },
    '_icon.js': { file: 'icon.js' },
    'src/app/routes/community.index.tsx?tsr-split=component': {
      file: 'group.js',
      css: ['group.css'],
      imports: ['_icon.js'],
    },
    'src/app/routes/help.tsx?tsr-split=component': { file: 'help.js' },
  }
  const filesOf = readPageFiles(JSON.stringify(manifest))
  const named = (path: string) => Array.from(filesOf(path).matchAll(/href="(.*?)"/g), ([, href]) => href)
  expect(named('/community/')).toEqual(['/group.css', '/start.js', '/icon.js', '/group.js'])
  expect(named('/help')).toEqual(['/start.js', '/icon.js', '/help.js'])
  expect(named('/party')).toEqual([])
  expect(readPageFiles('{}')('/help')).toBe('')
})

test('the plain address leads first visitors to the website, and everybody else into the application', async () => {
  const built = await mkdtemp(join(folder, 'built-'))
  await writeFile(join(built, 'index.html'), '<head></head>')
  const app = new Hono()
  await servePages(app, built, readSettings({}))
  const open = async (headers: Record<string, string>, path = '/') => {
    const answer = await app.request(`http://home.example${path}`, { headers })
    const address = /rel="canonical" href="(.*?)"/.exec(await answer.text())?.[1]
    return [answer.status, address, answer.headers.get('cache-control')]
  }
  const website = [200, '/welcome', 'no-store']
  expect(await open({})).toEqual(website)
  expect(await open({ 'sec-fetch-site': 'none', cookie: 'other=1' })).toEqual(website)
  expect(await open({ 'sec-fetch-site': 'cross-site', referer: 'http://home.example/help' })).toEqual(website)
  expect(await open({ referer: 'http://other.example/' })).toEqual(website)
  const application = [200, undefined, 'no-cache']
  expect(await open({ cookie: 'coinreckon-app=1' })).toEqual(application)
  expect(await open({ 'sec-fetch-site': 'same-origin' })).toEqual(application)
  expect(await open({ referer: 'http://home.example/welcome' })).toEqual(application)
  expect(await open({}, '/?view=home')).toEqual(application)
})

test('an address that somebody typed with a capital leads to its page', async () => {
  const built = await mkdtemp(join(folder, 'built-'))
  await writeFile(join(built, 'index.html'), '<head></head>')
  const app = new Hono()
  await servePages(app, built, readSettings({}))
  const open = async (path: string) => {
    const { status, headers } = await app.request(path)
    return headers.get('location') ?? status
  }
  expect(await open('/Shop/Ab?sell=Cd')).toBe('/shop/Ab?sell=Cd')
  expect(await open('/Features/Bank')).toBe('/features/bank')
  expect(await open('/shop/Ab')).toBe(200)
  expect(await open('/Nowhere')).toBe(404)
})

test('a flood of pages is at the cost of its own network', async () => {
  const built = await mkdtemp(join(folder, 'built-'))
  await writeFile(join(built, 'index.html'), '<head></head>')
  const app = new Hono()
  app.onError((error, context) => context.text(error.message, error instanceof HttpRefusal ? error.status : 500))
  await servePages(app, built, readSettings({}))
  const open = async (remoteAddress: string) =>
    (await app.request('/help', {}, { incoming: { socket: { remoteAddress } } })).status
  const flood = await Promise.all(Array.from({ length: 2100 }, () => open('203.0.113.5')))
  expect(flood).toContain(429)
  expect(await open('203.0.113.6')).toBe(200)
})

test('the website’s first page has its words in it before any script is there, and no other page has them', async () => {
  const built = await mkdtemp(join(folder, 'built-'))
  const shell = '<html><body><div id="stage"><div>Loading</div></div><script>old()</script></body></html>'
  await writeFile(join(built, 'index.html'), shell)
  await mkdir(join(built, '.vite'))
  await writeFile(join(built, '.vite/landing.html'), '<h1>$& words</h1>')
  const app = new Hono()
  await servePages(app, built, readSettings({}))
  const read = async (path: string) => (await app.request(path)).text()
  const written = '<html data-drawn><body><div id="stage"><h1>$& words</h1></div><script>old()</script></body></html>'
  expect(await read('/welcome')).toBe(written)
  expect(await read('/')).toContain('<h1>')
  expect(await read('/party')).toBe(shell)
})

test('pages offer the Android app to search engines only once there is one', async () => {
  const shell = '<title>x</title><meta name="description" content="">'
  const words = async (mark: string) => {
    const built = await mkdtemp(join(folder, 'built-'))
    await writeFile(join(built, 'index.html'), mark + shell)
    const app = new Hono()
    await servePages(app, built, readSettings({}))
    const texts = Object.keys(pages)
      .filter(isPublicPage)
      .map(async (path) => (await app.request(path)).text())
    return (await Promise.all(texts)).filter((text) => text.includes('Android')).length
  }
  expect(await words('')).toBe(0)
  expect(await words('<meta name="android-release" content="1.19.0">')).toBe(3)
})

test('a page runs only the scripts it came with, and only those who may steer it frame it', () => {
  const shell = '<script>alert(\'ours\')</script><script type="module" src="/a.js"></script>'
  const policyAt = pagePolicy(shell, readSettings({ VITE_HOST_DOMAIN: 'host.example' }).hostingPlatform)
  const framed = (host: string) => policyAt(host).split('frame-ancestors ')[1]
  expect(policyAt('play.example')).toMatch(/^script-src 'self' https:\S+ 'sha256-[\w+/]{43}=' 'wasm-unsafe-eval';/)
  expect(framed('play.example')).toBe(
    "'self' http://localhost:* http://127.0.0.1:* http://host.example:* http://*.host.example:*",
  )
  expect(framed('a1.preview.my.site')).toMatch(/ http:\/\/my\.site:\* http:\/\/edit\.my\.site:\*$/)
  expect(framed('a1.preview.my.site;script-src')).toBe(framed('play.example'))
})

test('a page reaches only the origins that its build names', () => {
  const policyFor = (shell: string) => pagePolicy(shell, readSettings({}).hostingPlatform)('play.example')
  const mark = '<meta name="connects-to" content="https://rules.example https://api.example">'
  expect(policyFor(mark)).toContain("default-src 'self' data: blob: https://rules.example https://api.example;")
  expect(policyFor('')).toMatch(/connect-src 'self' data: blob: https:\/\/challenges\S+;/)
})

test('the shell carries the page’s own head, and no text breaks out of it', () => {
  const shell = '<head><title>x</title><meta name="description" content="y"></head>'
  expect(withHead(shell, { title: '$& <b>', description: '"><script>' })).toBe(
    '<head><title>$&#38; &#60;b&#62;</title><meta name="description" content="&#34;&#62;&#60;script&#62;"></head>',
  )
  expect(withHead(shell, notFoundHead)).toContain('<meta name="robots" content="noindex">')
})
