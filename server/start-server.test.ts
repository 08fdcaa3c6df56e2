import { spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { type AddressInfo, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, test } from 'vitest'

test('a server whose port is taken says what to do, and leaves the data as it is', async () => {
  const earlier = createServer().listen(0, '127.0.0.1')
  await once(earlier, 'listening')
  const { port } = earlier.address() as AddressInfo
  const data = join(tmpdir(), `coinreckoner-untouched-${process.pid}`)
  const env = { ...process.env, HOST: '127.0.0.1', PORT: String(port), DATA_DIR: data, DATABASE_URL: '' }
  const { status, stderr } = spawnSync(process.execPath, [join(import.meta.dirname, 'main.ts')], { env })
  earlier.close()
  expect(`${status} ${String(stderr)}`).toBe(
    `1 Port ${port} is taken. Stop the other program, or set PORT to another number.\n`,
  )
  expect(existsSync(data)).toBe(false)
})
