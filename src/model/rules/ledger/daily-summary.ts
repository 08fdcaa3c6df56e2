/** What a line says without its own day: a project or a ship that is paid for on ninety days is told once. */
export function dailySummary(summary: string): string {
  return summary.replace(/(, day \d+|; \d+ cp unpaid)$/, '')
}
