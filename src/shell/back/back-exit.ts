interface ExitState {
  /** A campaign is on the screen, which nobody should leave by accident. */
  campaignOpen: boolean
  /** When a press was last answered with a warning. */
  lastPress?: number | undefined
}

const secondPress = 2000

export function backExitDecision({ campaignOpen, lastPress }: ExitState, now: number): 'exit' | 'warn' {
  const isSecond = lastPress !== undefined && now - lastPress <= secondPress
  return !campaignOpen || isSecond ? 'exit' : 'warn'
}
