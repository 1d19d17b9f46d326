import { native } from './native.ts'

/** Whether the phone lets the app show notifications; nothing where nobody can say. */
export const askNotificationPermission = (): Promise<boolean> | undefined => native?.mayNotify?.()
