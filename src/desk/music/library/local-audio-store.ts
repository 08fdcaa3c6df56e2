import { randomId } from '#contract/cryptography.ts'
import { must, refuse, Refusal } from '#model/base/refusal.ts'
import { endWhenLeft } from '#storage/db/idb.ts'
import {
  type AudioLibrary,
  type AudioTrack,
  defaultAudioLibrary,
  largestFile,
  normalizeAudioSource,
  validateAudioLibrary,
} from './audio-library.ts'
import { canUseLocalAudio } from './can-use-local-audio.ts'

const databaseName = 'coinreckon.local-audio.v1'
const longestOpening = 5000

/** What players need to be told of a file when the browser didn't know it. */
const typeByEnding: Readonly<Record<string, string>> = {
  mp3: 'audio/mpeg',
  wav: 'audio/wav',
  ogg: 'audio/ogg',
  oga: 'audio/ogg',
  opus: 'audio/ogg',
  m4a: 'audio/mp4',
  aac: 'audio/aac',
  flac: 'audio/flac',
  webm: 'audio/webm',
}

export const audioFileEndings = Object.keys(typeByEnding).map((ending) => `.${ending}`)

export type AudioDetails = Pick<AudioTrack, 'title' | 'creator' | 'source' | 'license' | 'notes'>

/** Changes the library in place, and the files that go with it: both are kept, or neither. */
export type AudioChange = (library: AudioLibrary, files: IDBObjectStore) => void

/**
 * The device's music. It has a database of its own, outside every campaign. The library and the files change in one
 * transaction: so no track lacks its file and no file its track, whenever the browser ends.
 */
export class LocalAudioStore {
  readonly #factory: IDBFactory
  readonly #isAllowed: () => boolean
  #opening: Promise<IDBDatabase> | undefined

  constructor(factory: IDBFactory, isAllowed: () => boolean) {
    this.#factory = factory
    this.#isAllowed = isAllowed
  }

  permit(): void {
    must(this.#isAllowed(), 'Local playlists are available to the DM.')
  }

  async open(): Promise<IDBDatabase> {
    this.permit()
    const opening = (this.#opening ??= this.#connect())
    // A failed opening is forgotten, so that the next call tries again.
    opening.catch(() => this.#forget(opening))
    return opening
  }

  #forget(opening: Promise<IDBDatabase> | undefined): void {
    if (this.#opening === opening) this.#opening = undefined
  }

  #connect(): Promise<IDBDatabase> {
    return new Promise((done, fail) => {
      let hasFailed = false
      const giveUp = (sentence: string) => {
        clearTimeout(timer)
        hasFailed = true
        fail(new Refusal(sentence))
      }
      const timer = setTimeout(
        () => giveUp('Audio storage did not open. Close other Coinreckoner tabs and retry.'),
        longestOpening,
      )
      const request = this.#factory.open(databaseName, 1)
      request.onupgradeneeded = () => {
        request.result.createObjectStore('library')
        request.result.createObjectStore('files')
      }
      request.onerror = () => giveUp('Audio storage is unavailable on this device.')
      request.onblocked = () => giveUp('Close other Coinreckoner tabs and retry audio storage.')
      request.onsuccess = () => {
        clearTimeout(timer)
        const database = request.result
        if (hasFailed) {
          database.close()
          return
        }
        const opening = this.#opening
        database.onversionchange = () => {
          database.close()
          this.#forget(opening)
        }
        database.onclose = () => this.#forget(opening)
        done(database)
      }
    })
  }

  async #begin(stores: string[], mode: IDBTransactionMode): Promise<IDBTransaction> {
    const database = await this.open()
    this.permit()
    try {
      return endWhenLeft(database.transaction(stores, mode))
    } catch {
      // Phones close a connection while the page sleeps, and don't always say so.
      this.#opening = undefined
      return endWhenLeft((await this.open()).transaction(stores, mode))
    }
  }

  async read(): Promise<AudioLibrary> {
    const stored = await this.#get('library', 'current', 'Audio library could not be read.')
    return stored === undefined ? defaultAudioLibrary() : validateAudioLibrary(stored)
  }

  /** The stored file of an imported track. */
  async file(id: string): Promise<Blob> {
    const stored = await this.#get('files', id, 'Audio file could not be read.')
    return stored instanceof Blob ? stored : refuse('This audio file is missing. Import it again.')
  }

  async #get(store: string, key: string, failure: string): Promise<unknown> {
    const transaction = await this.#begin([store], 'readonly')
    const request = transaction.objectStore(store).get(key)
    await new Promise<void>((done, fail) => {
      transaction.oncomplete = () => done()
      transaction.onabort = () => fail(new Refusal(failure))
    })
    this.permit()
    return request.result
  }

  /** Changes the library as it is stored at that moment: what another window changed meanwhile stays. */
  async change(change: AudioChange): Promise<AudioLibrary> {
    const transaction = await this.#begin(['library', 'files'], 'readwrite')
    const [libraries, files] = [transaction.objectStore('library'), transaction.objectStore('files')]
    return new Promise((done, fail) => {
      let library = defaultAudioLibrary()
      let refusal: unknown
      const request = libraries.get('current')
      request.onsuccess = () => {
        try {
          this.permit()
          if (request.result !== undefined) library = validateAudioLibrary(request.result)
          change(library, files)
          libraries.put(validateAudioLibrary(library), 'current')
        } catch (error) {
          refusal = error
          transaction.abort()
        }
      }
      transaction.oncomplete = () => done(library)
      transaction.onabort = () => fail(refusal ?? new Refusal(whyNotSaved(transaction.error)))
    })
  }

  /** Keeps a file and adds it at the end of a playlist. */
  async import(file: File, details: AudioDetails, playlistId: string): Promise<AudioLibrary> {
    const type = typeByEnding[/\.(\w+)$/.exec(file.name.toLowerCase())?.[1] ?? '']
    must(
      type && file.size >= 1 && file.size <= largestFile,
      'Choose an MP3, WAV, OGG, M4A, AAC, FLAC or WebM file up to 50 MB.',
    )
    const source = normalizeAudioSource(details.source)
    const track: AudioTrack = { ...details, source, id: randomId(), bytes: file.size }
    return this.change((library, files) => {
      const playlist = library.playlists.find(({ id }) => id === playlistId)
      must(playlist, 'Select a playlist before adding audio.')
      library.tracks.push(track)
      playlist.tracks.push(track.id)
      files.put(file.type ? file : file.slice(0, file.size, type), track.id)
    })
  }
}

let deviceStore: LocalAudioStore | undefined

/** The one store of this page. */
export function localAudioStore(): LocalAudioStore {
  must(globalThis.indexedDB, 'Local audio storage is unavailable on this device.')
  return (deviceStore ??= new LocalAudioStore(indexedDB, canUseLocalAudio))
}

function whyNotSaved(error: DOMException | null): string {
  return /QuotaExceeded|NO_SPACE/.test(`${error?.name} ${error?.message}`)
    ? 'Device storage is full. No audio files were added.'
    : 'Audio library could not be saved. Your previous library is unchanged.'
}
