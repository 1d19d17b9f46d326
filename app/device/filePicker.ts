import { native } from './native.ts'

export type FileSource = 'camera' | 'photos' | 'files'

const accepted: Record<FileSource, string> = { camera: 'image/*', photos: 'image/*,video/*', files: '' }

function pickInBrowser(source: FileSource): Promise<File[]> {
  return new Promise(resolve => {
    const input = document.createElement('input')
    input.type = 'file'
    input.hidden = true
    input.accept = accepted[source]
    input.multiple = source !== 'camera'
    if (source === 'camera') input.capture = 'environment'
    function finish() {
      resolve([...(input.files ?? [])])
      input.remove()
    }
    input.addEventListener('change', finish)
    input.addEventListener('cancel', finish)
    // Add the input to the document: otherwise, some browsers drop it before the user has selected a file.
    document.body.append(input)
    input.click()
  })
}

export const filePicker = {
  /** Whether to offer taking a photo. Only on phones and tablets: a webcam can't be pointed at a dripping tap. */
  hasCamera: Boolean(native?.pickFiles) || matchMedia('(any-pointer: coarse)').matches,
  /**
   * Resolves with the files that the user took or chose, or with none if they cancelled. Call this inside a tap
   * handler, since browsers require a user gesture.
   */
  get: (source: FileSource): Promise<File[]> => (native?.pickFiles ?? pickInBrowser)(source),
}
