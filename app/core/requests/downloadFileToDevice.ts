import { saveFile } from '@/device/saveFile.ts'
import { ajax } from './ajax.ts'
import { fileTimeoutMs } from './requestTimeout.ts'

export async function downloadFileToDevice(path: string, body?: unknown): Promise<void> {
  const request = ajax(path, { timeoutMs: fileTimeoutMs })
  await saveFile(await (body === undefined ? request.get<File>() : request.post<File>(body)))
}
