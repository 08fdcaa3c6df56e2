import { readFile } from 'node:fs/promises'
import { serveStatic } from '@hono/node-server/serve-static'
import type { Context, Hono } from 'hono'
import { compress } from 'hono/compress'
import { getCookie } from 'hono/cookie'
import { isPublicPage, notFoundHead, type PageHead, pageHeadAt, typedAddress } from '#contract/pages.ts'
import { parseUrl } from '#contract/parse-url.ts'
import { readPageFiles } from './page-files.ts'
import { pagePolicy } from './page-policy.ts'
import { addressForOthers } from './reach.ts'
import { admitRequests } from './rooms/admit-request.ts'
import { inPieces } from './send-answer.ts'
import { SettingFault, type Settings } from './settings.ts'

/** Tells which sources the application was built from (`scripts/lib/build.mjs`). */
export const releaseIdentityPath = '/assets/release-identity.json'

/** Serves the built client: its files, and for every page the shell with the page's own head written into it. */
export async function servePages(app: Hono, folder: string, settings: Settings): Promise<void> {
  const shell = await readFile(`${folder}/index.html`, 'utf8').catch(() => {
    throw new SettingFault("The application isn't built yet. Start it with npm start, which builds it first.")
  })
  const policyAt = pagePolicy(shell, settings.hostingPlatform)
  const manifest = await readFile(`${folder}/.vite/manifest.json`, 'utf8').catch(() => '{}')
  const filesOf = readPageFiles(manifest)
  const worker = await readFile(`${folder}/notify-sw.js`, 'utf8').catch(() => '')
  const landing = await readFile(`${folder}/.vite/landing.html`, 'utf8').catch(() => '')
  // The build leaves this mark (`tools/site-settings.ts`).
  const hasAndroidApp = shell.includes('<meta name="android-release"')
  const page = async (context: Context, path = new URL(context.req.url).pathname) => {
    const url = new URL(context.req.url)
    // The page then takes the address that the link names (`index.html`). A redirect would cost a slow phone a sixth
    // of a second.
    const isElsewhere = path !== url.pathname
    const address = isElsewhere ? `<link rel="canonical" href="${path}">` : ''
    const head = pageHeadAt(path, hasAndroidApp)
    const body = path === '/welcome' && landing ? withMarkup(shell, landing) : shell
    const text = withHead(body, head ?? notFoundHead, await addressForOthers(settings, url))
    const whole = text.replace('<head>', `<head>${address}`).replace('</head>', `${filesOf(path)}</head>`)
    return context.html(whole, head ? 200 : 404, {
      'cache-control': isElsewhere ? 'no-store' : 'no-cache',
      'content-security-policy': policyAt(url.hostname),
      // The website's mark is seen first, and would be asked for only by the last script.
      ...(isPublicPage(path) && { link: '</brand/kobold-icon-128.png>; rel=preload; as=image' }),
    })
  }
  // Each page is put together and packed anew, and nobody opens a hundred in a second.
  const admit = admitRequests(settings)
  // Any other file under /assets/ carries its content's hash in its name and never changes; nor does one under /ocr/,
  // whose folder is named after the engine's version.
  app.on('GET', ['/assets/*', '/ocr/*'], async (context, next) => {
    await next()
    const lifetime = context.req.path === releaseIdentityPath ? 'no-cache' : 'public, max-age=31536000, immutable'
    if (context.res.ok) context.header('cache-control', lifetime)
  })
  // An emblem keeps its name for ever, and hardly ever changes.
  app.get('/icons/*', async (context, next) => {
    await next()
    if (context.res.ok) context.header('cache-control', 'public, max-age=2592000')
  })
  // Browsers show a text only where they are told that it is one.
  app.get('/download/*', async (context, next) => {
    await next()
    if (context.res.ok && context.req.path.endsWith('.md')) context.header('content-type', 'text/plain; charset=utf-8')
  })
  app.get('/', admit, compress(), (context) => page(context, isFirstVisit(context) ? '/welcome' : '/'))
  app.get('/index.html', (context) => context.redirect('/'))
  // It names what devices keep together with the shell: after a build, the file would be another one's.
  app.get('/notify-sw.js', compress(), (context) =>
    context.body(worker, 200, { 'content-type': 'text/javascript', 'cache-control': 'no-cache' }),
  )
  // Only this server reads what lies there.
  app.get('/.vite/*', (context) => context.notFound())
  const onFound = (_: string, context: Context) => context.header(inPieces, '')
  app.get('*', serveStatic({ root: folder, precompressed: true, onFound }))
  // Sources that no commit has are no fault.
  app.get(releaseIdentityPath, (context) => context.json(null))
  app.get('/assets/*', (context) => context.text('This file is gone. Reload the page.', 404))
  app.get('*', admit, compress(), (context) => {
    const { pathname, search } = new URL(context.req.url)
    const meant = typedAddress(pathname)
    return meant === pathname ? page(context) : context.redirect(meant + search)
  })
}

/** Whoever types the plain address and never used the application meets the website. What leads on from there opens it. */
function isFirstVisit(context: Context): boolean {
  const { req } = context
  const { search, host } = new URL(req.url)
  if (search || getCookie(context, 'coinreckon-app')) return false
  // Over plain http in a home network, browsers leave the first of these out.
  const comesFrom = req.header('sec-fetch-site')
  if (comesFrom) return comesFrom !== 'same-origin'
  return parseUrl(req.header('referer') ?? '')?.host !== host
}

/**
 * The shell's own title and description give way to the page's: search engines and link previews run no scripts. The
 * page also learns where others open it, for its invitations, or that they can't.
 */
export function withHead(shell: string, head: PageHead, address?: string): string {
  const description = `<meta name="description" content="${escapeHtml(head.description)}">`
  const robots = head.robots ? `<meta name="robots" content="${head.robots}">` : ''
  const invitesTo = address !== undefined ? `<meta name="invites-to" content="${escapeHtml(address)}">` : ''
  return shell
    .replace(/<title>[^<]*<\/title>/, () => `<title>${escapeHtml(head.title)}</title>${robots}${invitesTo}`)
    .replace(/<meta name="description"[^>]*>/, () => description)
}

/** The page then has something to read before its scripts are there, which take it over as it stands. */
function withMarkup(shell: string, markup: string): string {
  return shell
    .replace('<html', '<html data-drawn')
    .replace(/(<div id="stage">).*?(?=<script>)/s, (_, stage) => `${stage}${markup}</div>`)
}

function escapeHtml(text: string): string {
  return text.replace(/[&<>"]/g, (character) => `&#${character.charCodeAt(0)};`)
}
