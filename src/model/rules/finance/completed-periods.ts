interface Agreement {
  periodDays: number
  carryDays: number
}

/** How many whole periods some days complete, and what the next one starts with. */
export function completedPeriods({ periodDays, carryDays }: Agreement, days: number) {
  const run = carryDays + days
  return { periods: Math.floor(run / periodDays), carryDays: run % periodDays }
}
