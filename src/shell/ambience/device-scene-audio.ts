import { isDoneInSomeWindow } from '#platform/in-one-window.ts'
import { broadcastWorkspaceEvent } from '#storage/device/workspace-events.ts'
import { createSceneAudio } from './scene-audio.ts'

/** What the window does in which the DM's own playlist plays. */
export const playlistTask = 'coinreckon.playlist'

/** What this page lets sound under its screens. */
export const sceneAudio = createSceneAudio({
  open: () => (typeof AudioContext === 'undefined' ? undefined : new AudioContext()),
  async load(file) {
    const response = await fetch(file)
    if (!response.ok) throw new Error('Menu audio unavailable')
    return response.arrayBuffer()
  },
  visible: () => typeof document !== 'undefined' && !document.hidden,
  isOutplayed: () => isDoneInSomeWindow(playlistTask).catch(() => false),
  takeOver: () => broadcastWorkspaceEvent('scene'),
})
