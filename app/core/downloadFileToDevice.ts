import { saveFile } from '@/device/saveFile.ts'
import { ajax } from './ajax.ts'

/** Asks for a file and puts it on the device. Rejected with the answer or the reply where there is none. */
export async function downloadFileToDevice(path: string, body?: unknown): Promise<void> {
  const answer = await (body === undefined ? ajax(path).get<File>() : ajax(path).post<File>(body))
  if (!(answer instanceof File)) throw answer
  await saveFile(answer)
}
