import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { TestProject } from 'vitest/node'
import { findChromium } from '../scripts/lib/browsers.mjs'
import { createDmAccount } from './dm-account.ts'
import type { Stage } from './stage.ts'
import { startServer } from './start-server.ts'

/** A server answers on one thread: more than eight journeys at once wait for it. */
const journeysPerStage = 8

export default async function setup(project: TestProject) {
  // Where it has to be installed first, only one may do so at a time.
  await findChromium()
  const count = Math.ceil(project.config.maxWorkers / journeysPerStage)
  const stages = await Promise.all(Array.from({ length: count }, setStage))
  project.provide(
    'stages',
    stages.map(({ stage }) => stage),
  )
  return async () => {
    await Promise.all(stages.map(({ close }) => close()))
  }
}

async function setStage(): Promise<{ stage: Stage; close: () => Promise<void> }> {
  const data = await mkdtemp(join(tmpdir(), 'coinreckoner-journeys-'))
  const { site, stop } = await startServer(data)
  const close = async () => {
    await stop()
    await rm(data, { recursive: true, force: true })
  }
  return { stage: { site, dm: await createDmAccount(site) }, close }
}
