import { spawnSync } from 'node:child_process'

/**
 * The commit that these paths of a clone are, or undefined when they differ from it. Without git, outside a clone, or
 * within somebody else's, there is none.
 */
export function ownCommit(folder, paths) {
  const ask = (...parameters) => {
    const { status, stdout } = spawnSync('git', ['--no-optional-locks', ...parameters], { cwd: folder })
    return status === 0 ? String(stdout).trim() : undefined
  }
  const isClone = ask('rev-parse', '--show-prefix') === ''
  return isClone && ask('status', '--porcelain', '--', ...paths) === '' ? ask('rev-parse', 'HEAD') : undefined
}
