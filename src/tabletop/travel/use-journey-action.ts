import { useCommandForm } from '#shell/use-command-form.ts'

/** What the screens of journeys send their commands with: one at a time, each told in place. */
export function useJourneyAction() {
  return useCommandForm({ done: 'Saved.', failed: 'The journey action failed. Nothing changed.' })
}
