/*
 * Drives the draft hook as a form would, by typing, saving and new stored values, and checks the
 * shown value together with its dirty mark.
 */
import { act, renderHook } from '@testing-library/react'
import { expect, test } from 'vitest'
import { useFormDraft } from './use-form-draft.ts'

function form(stored?: string) {
  const { result, rerender } = renderHook(({ source }) => useFormDraft(source), { initialProps: { source: stored } })
  return {
    shown: () => [result.current.value, result.current.dirty],
    type: (text: string) => act(() => result.current.set(text)),
    settle: () => act(() => result.current.settle()),
    store: (source: string) => rerender({ source }),
  }
}

test('a form keeps what was typed, and follows the stored value when nothing was', () => {
  const name = form('Ana')
  name.store('Anna')
  expect(name.shown()).toEqual(['Anna', false])
  name.type('Hanna')
  name.store('Anni')
  expect(name.shown()).toEqual(['Hanna', true])
  // Typing just what is stored ends the draft, so the next stored value, Ann, is followed again.
  name.type('Anni')
  expect(name.shown()).toEqual(['Anni', false])
  name.store('Ann')
  expect(name.shown()).toEqual(['Ann', false])
})

// With undefined nothing was stored before the first save. The hook must still tell "saved over
// nothing" from "not saved", or the form would fall back to empty.
test.each(['Ana', undefined])('after a save over %o it shows what was saved until that arrives', (stored) => {
  const name = form(stored)
  name.type('Anna')
  name.settle()
  expect(name.shown()).toEqual(['Anna', false])
  name.store('Anna Bell')
  expect(name.shown()).toEqual(['Anna Bell', false])
})
