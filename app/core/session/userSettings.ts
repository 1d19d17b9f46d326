import type { Answer, Id } from '@api/common.ts'
import type {
  SavedListSetting,
  SavedListSettingAnswer,
  SavedListSettings,
  SaveListSettingRequest,
} from '@api/account/settings.ts'
import { shallowRef } from 'vue'
import { ajax } from '../requests/ajax.ts'
import { follow } from '../requests/follow.ts'
import { loginProcess } from '../requests/loginProcess.ts'

const known = shallowRef<SavedListSettings['settings']>()
let loading: Promise<void> | undefined

const path = 'user/getUserSettings'

/** What is known stays when the server can't be asked. */
async function refresh() {
  const take = ({ settings }: SavedListSettings) => void (known.value = settings)
  await follow(ajax(path).getc<SavedListSettings>(), take, () => undefined)
}

function ready() {
  loading ??= loginProcess.then(refresh)
  return loading
}

/** The states of lists that the person saved: named sets of filters, and the style of each list. */
export const userSettings = {
  /** Of one module, the default first. */
  get(module: string): SavedListSetting[] {
    void ready()
    // A list that stands open when the app starts is looked for on the device at once, and its name depends on them.
    const settings = known.value ?? ajax(path).getStored<SavedListSettings>()?.settings
    return settings?.[module] ?? []
  },
  ready,
  /** She may have changed them on another device. */
  refresh,
  async setSettingsFor(setting: Omit<SaveListSettingRequest, 'quorlID'> & { quorlID?: Id | null }) {
    const request: SaveListSettingRequest = { quorlID: null, ...setting }
    // Also after a refusal: it may be gone.
    return ajax('user/saveUserSettings').change<SavedListSettingAnswer>(request).finally(refresh)
  },
  async deleteSavedSettings(settingID: Id) {
    await ajax('user/deleteUserSettings').change<Answer>({ settingID })
    await refresh()
  },
}
