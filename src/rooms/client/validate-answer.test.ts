/*
 * Gives readRoomResponse an empty object, which its schema refuses, and checks which message comes
 * back.
 */
import { expect, test, vi } from 'vitest'
import { readRoomResponse } from './validate-answer.ts'

test('a page that can’t read the campaign says to reload it when its server has another build by now', async () => {
  const src = 'https://table.example/assets/opening-1a2b3c4d.js'
  // The open page runs the script ending in 1a2b3c4d, so a server that names 5e6f7a8b has another
  // build.
  vi.stubGlobal('document', { querySelectorAll: () => [{ src }] })
  const readWhere = (script: string) => {
    vi.stubGlobal('fetch', async () => new Response(`<script type="module" src="${script}"></script>`))
    return readRoomResponse({}).catch(String)
  }
  expect(await readWhere('/assets/opening-5e6f7a8b.js')).toContain('Reload the page')
  expect(await readWhere('/assets/opening-1a2b3c4d.js')).toContain('response was incomplete')
  // Without an answer nothing shows another build, and the first error stands.
  vi.stubGlobal('fetch', () => Promise.reject(new TypeError('Failed to fetch')))
  expect(await readRoomResponse({}).catch(String)).toContain('response was incomplete')
})
