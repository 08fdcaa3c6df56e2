/*
 * Checks how pasted text is divided among objectives, by driving the real component with simulated
 * typing and reading back the text boxes in order.
 */
import { render, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { useState } from 'react'
import { expect, test } from 'vitest'
import { campaign } from '#model/testing/campaign.ts'
import type { QuestBody } from '#model/records/quests/quest.ts'
import { QuestObjectives } from './quest-objectives.tsx'

/**
 * Stands in for the quest form: it keeps the draft in state and merges each change, so rows added
 * by one paste exist for the next step.
 */
function Objectives() {
  const [draft, setDraft] = useState({ objectives: [{ id: 'one', text: '' }], areas: [] } as unknown as QuestBody)
  const change = (part: Partial<QuestBody>) => setDraft({ ...draft, ...part })
  return <QuestObjectives table={campaign()} quest={undefined} draft={draft} isDirty change={change} />
}

test('a pasted list makes an objective of each line, and a wrapped sentence one', async () => {
  render(<Objectives />)
  const user = userEvent.setup()
  await user.click(screen.getByLabelText('Objective 1'))
  await user.paste('- Find the key\r\n- Bribe the guard\r\n  of the gate\r\n☐ Open it\r\no\tgently')
  await user.click(screen.getByLabelText('Objective 2'))
  // Objective 2 already has text, so this paste stays in its box and the line break becomes a
  // space.
  await user.paste(' (30 gp)\nHidden')
  await user.clear(screen.getByLabelText('Objective 3'))
  // Emptied first, the box is split again: "run" gets a new row and "gently" moves from fourth to
  // fifth.
  await user.paste('open it\nrun')
  expect(screen.getAllByRole<HTMLTextAreaElement>('textbox').map(({ value }) => value)).toEqual([
    'Find the key',
    'Bribe the guard of the gate (30 gp) Hidden',
    'open it',
    'run',
    'gently',
  ])
})
