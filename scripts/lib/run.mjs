import { spawn } from 'node:child_process'
import { delimiter, resolve } from 'node:path'
import { project } from './paths.mjs'

/** Runs a command in the project and gives its exit code; signals to this process reach it too. */
export function run(command, parameters, { env = {}, output = 'inherit' } = {}) {
  return new Promise((done, fail) => {
    const path = [resolve(project, 'node_modules/.bin'), process.env.PATH].join(delimiter)
    const child = spawn(command, parameters, {
      cwd: project,
      env: { ...process.env, PATH: path, ...env },
      stdio: ['inherit', output, 'inherit'],
      shell: process.platform === 'win32',
    })
    let text = ''
    child.stdout?.on('data', (chunk) => (text += chunk))
    const pass = (signal) => child.kill(signal)
    process.on('SIGINT', pass).on('SIGTERM', pass)
    child.on('error', fail)
    child.on('close', (code, signal) => {
      process.off('SIGINT', pass).off('SIGTERM', pass)
      done({ code: code ?? (signal === 'SIGINT' || signal === 'SIGTERM' ? 0 : 1), text })
    })
  })
}

/** Ends this process with a sentence when a step failed. */
export async function runOrStop(what, command, parameters, options) {
  const { code } = await run(command, parameters, options)
  if (code === 0) return
  console.error(`${what} failed.`)
  process.exit(code)
}
