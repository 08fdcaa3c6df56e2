export function ArchivedReportsPanel(): null {
  return null
}
