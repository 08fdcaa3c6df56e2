/** A result from 1 to 100 as two dice show it: 100 stands for the double zero, 10 for the single one. */
export function splitPercentile(result: number): { tens: number; units: number } {
  const tens = Math.floor((result % 100) / 10) * 10
  return { tens: tens || 100, units: result % 10 || 10 }
}

export function combinePercentile(tens: number, units: number): number {
  return (tens % 100) + (units % 10) || 100
}
