import { randomBytes } from 'node:crypto'
import { chmod, mkdir, readFile, writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout } from 'node:timers/promises'

/**
 * The key that this server signs and hashes with. It is made at the first start, readable by its owner only; a built-in
 * one would let anybody who reads the source sign in as anybody.
 */
export async function readServerSecret(dataFolder: string): Promise<string> {
  const file = join(dataFolder, 'secret')
  await mkdir(dataFolder, { recursive: true, mode: 0o700 })
  try {
    await writeFile(file, randomBytes(32).toString('hex'), { flag: 'wx', mode: 0o600 })
  } catch (error) {
    if (!(error instanceof Error && 'code' in error && error.code === 'EEXIST')) throw error
  }
  await chmod(file, 0o600)
  // Another server that starts at this moment may still be writing it.
  for (let pause = 5; pause < 1000; pause *= 2) {
    const secret = (await readFile(file, 'utf8')).trim()
    if (secret.length >= 64) return secret
    await setTimeout(pause)
  }
  throw new Error(`The secret in ${file} is damaged. Restore it, or remove it to sign everybody out.`)
}
