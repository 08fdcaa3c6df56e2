import { createSceneAudio } from './scene-audio.ts'

/** What this page lets sound under its screens. */
export const sceneAudio = createSceneAudio({
  open: () => (typeof AudioContext === 'undefined' ? undefined : new AudioContext()),
  async load(file) {
    const response = await fetch(file)
    if (!response.ok) throw new Error('Menu audio unavailable')
    return response.arrayBuffer()
  },
  visible: () => typeof document !== 'undefined' && !document.hidden,
})
