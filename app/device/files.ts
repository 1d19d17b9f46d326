import { native } from './native.ts'

export type FileSource = 'camera' | 'photos' | 'files'

const accepted: Record<FileSource, string> = { camera: 'image/*', photos: 'image/*,video/*', files: '' }

function askBrowser(source: FileSource): Promise<File[]> {
  return new Promise(done => {
    const input = document.createElement('input')
    input.type = 'file'
    input.hidden = true
    input.accept = accepted[source]
    input.multiple = source !== 'camera'
    if (source === 'camera') input.capture = 'environment'
    const finish = () => {
      done([...(input.files ?? [])])
      input.remove()
    }
    input.addEventListener('change', finish)
    input.addEventListener('cancel', finish)
    // Some browsers forget a field that isn't on the page before it answers.
    document.body.append(input)
    input.click()
  })
}

export const files = {
  /** Desktops have a picture picker, but nothing that one holds up to a dripping tap. */
  hasCamera: Boolean(native?.pickFiles) || matchMedia('(any-pointer: coarse)').matches,
  /** What the person took or chose; empty when she thought better of it. To be called while a tap is handled. */
  get: (source: FileSource): Promise<File[]> => (native?.pickFiles ?? askBrowser)(source),
}
