import { readFile } from 'node:fs/promises'
import { serveStatic } from '@hono/node-server/serve-static'
import type { Context, Hono } from 'hono'
import { isPublicPage, notFoundHead, type PageHead, pageHeadAt } from '#contract/page-heads.ts'
import { pagePolicy } from './page-policy.ts'
import { addressForOthers } from './reach.ts'
import { SettingFault, type Settings } from './settings.ts'

/** Tells which sources the application was built from (`scripts/lib/build.mjs`). */
export const releaseIdentityPath = '/assets/release-identity.json'

/** Serves the built client: its files, and for every page the shell with the page's own head written into it. */
export async function servePages(app: Hono, folder: string, settings: Settings): Promise<void> {
  const shell = await readFile(`${folder}/index.html`, 'utf8').catch(() => {
    throw new SettingFault("The application isn't built yet. Start it with npm start, which builds it first.")
  })
  const policyAt = pagePolicy(shell, settings.hostingPlatform)
  const page = async (context: Context) => {
    const url = new URL(context.req.url)
    const head = pageHeadAt(url.pathname)
    const text = withHead(shell, head ?? notFoundHead, await addressForOthers(settings, url))
    return context.html(text, head ? 200 : 404, {
      'cache-control': 'no-cache',
      'content-security-policy': policyAt(url.hostname),
      // The website's mark is seen first, and would be asked for only by the last script.
      ...(isPublicPage(url.pathname) && { link: '</brand/kobold-icon-128.png>; rel=preload; as=image' }),
    })
  }
  // Any other file under /assets/ carries its content's hash in its name and never changes; nor does one under /ocr/,
  // whose folder is named after the engine's version.
  app.on('GET', ['/assets/*', '/ocr/*'], async (context, next) => {
    await next()
    const lifetime = context.req.path === releaseIdentityPath ? 'no-cache' : 'public, max-age=31536000, immutable'
    if (context.res.ok) context.header('cache-control', lifetime)
  })
  app.get('/', page)
  app.get('/index.html', (context) => context.redirect('/'))
  app.get('*', serveStatic({ root: folder, precompressed: true }))
  app.get('/assets/*', (context) => context.text('This file is gone. Reload the page.', 404))
  app.get('*', page)
}

/**
 * The shell's own title and description give way to the page's: search engines and link previews run no scripts. The
 * page also learns where others open it, for its invitations.
 */
export function withHead(shell: string, head: PageHead, address?: string): string {
  const description = `<meta name="description" content="${escapeHtml(head.description)}">`
  const robots = head.robots ? `<meta name="robots" content="${head.robots}">` : ''
  const invitesTo = address ? `<meta name="invites-to" content="${escapeHtml(address)}">` : ''
  return shell
    .replace(/<title>[^<]*<\/title>/, () => `<title>${escapeHtml(head.title)}</title>${robots}${invitesTo}`)
    .replace(/<meta name="description"[^>]*>/, () => description)
}

function escapeHtml(text: string): string {
  return text.replace(/[&<>"]/g, (character) => `&#${character.charCodeAt(0)};`)
}
