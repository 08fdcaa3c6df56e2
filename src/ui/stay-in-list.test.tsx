/*
 * Lets a focused row go late and polls for where the focus lands.
 */
import { expect, test } from 'vitest'
import { stayInList } from './stay-in-list.ts'

test('the focus goes on to the next row, even if the list is drawn again only later', async () => {
  document.body.innerHTML = '<main><ul><li><button>Mule</button></li><li><button>Rooms</button></li></ul></main>'
  const [mule, rooms] = document.querySelectorAll('button')
  const row = mule?.closest('li')
  mule?.focus()
  // The promise resolves at once, 100 ms before the row goes, so the focus can move on only after
  // the removal.
  void stayInList(row, 'button', async () => void setTimeout(() => row?.remove(), 100))
  await expect.poll(() => document.activeElement).toBe(rooms)
})
