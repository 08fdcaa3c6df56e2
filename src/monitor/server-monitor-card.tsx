export function ServerMonitorCard(): null {
  return null
}
