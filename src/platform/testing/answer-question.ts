import { act, waitFor } from '@testing-library/react'
import { expect } from 'vitest'
import { getDialog, settleDialog } from '../dialogs.ts'

/** Answers the question that is open next, which no host has to show. */
export async function answerQuestion(title: string, answer: boolean | string): Promise<void> {
  await waitFor(() => expect(getDialog()?.options.title).toBe(title))
  act(() => settleDialog(getDialog()?.id ?? 0, answer))
}
