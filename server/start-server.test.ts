/*
 * Runs `main.ts` as a process of its own and checks who holds its port, before it touches its data
 * and while it opens them.
 */
import { spawn, spawnSync } from 'node:child_process'
import { once } from 'node:events'
import { existsSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { type AddressInfo, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'

const program = join(import.meta.dirname, 'main.ts')

/**
 * Port 0 lets the system pick a free one. The data folder is only named here, not made, so its
 * existence shows whether the server got that far.
 */
async function takeSomePort() {
  const earlier = createServer().listen(0, '127.0.0.1')
  await once(earlier, 'listening')
  const { port } = earlier.address() as AddressInfo
  const data = join(tmpdir(), `coinreckoner-port-${port}-${process.pid}`)
  const env = { ...process.env, HOST: '127.0.0.1', PORT: String(port), DATA_DIR: data, DATABASE_URL: '' }
  return { earlier, port, data, env }
}

test('a server whose port is taken says what to do, and leaves the data as it is', async () => {
  const { earlier, port, data, env } = await takeSomePort()
  // Blocks this process, but the system keeps `earlier` listening meanwhile.
  const { status, stderr } = spawnSync(process.execPath, [program], { env })
  earlier.close()
  expect(`${status} ${String(stderr)}`).toBe(
    `1 Port ${port} is taken. Stop the other program, or set PORT to another number. A second server from this folder needs another DATA_DIR, too: with the same one, it opens the same accounts and campaigns.\n`,
  )
  expect(existsSync(data)).toBe(false)
})

test('a server that still opens its data has the port already, so that one that begins beside it says so', async () => {
  const { earlier, port, data, env } = await takeSomePort()
  // The port must be free before the server starts.
  await once(earlier.close(), 'close')
  const server = spawn(process.execPath, [program], { env, stdio: 'ignore' })
  // Waits for the end of the process, which could otherwise still write into the folder being
  // removed.
  onTestFinished(async () => {
    server.kill('SIGKILL')
    await once(server, 'close')
    await rm(data, { recursive: true })
  })
  // Looks every 2 ms, to catch the server soon after its folder appears.
  await expect.poll(() => existsSync(data), { interval: 2, timeout: 60_000 }).toBe(true)
  const other = once(createServer().listen(port, '127.0.0.1'), 'listening')
  await expect(other).rejects.toMatchObject({ code: 'EADDRINUSE' })
})
