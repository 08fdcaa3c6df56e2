export function FieldMonitor(): null {
  return null
}
