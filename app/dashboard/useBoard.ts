import { ajax } from '@/core/requests/ajax.ts'
import { useAsyncData } from '@/core/requests/useAsyncData.ts'
import { events } from '@/core/events.ts'
import { errorHandler } from '@/ui/dialogs/errorHandler.ts'
import { withMovedModule, type ModulePosition } from '@api/dashboard/modulePositions.ts'
import type { BoardOffer } from '@api/dashboard/offers.ts'
import type {
  ContainerModules,
  DashboardBoard,
  DashboardModule,
  DashboardModuleMove,
  DashboardModuleSettings,
  EditModuleAnswer,
  EditModuleRequest,
  SharedConfig,
} from '@api/dashboard/records.ts'
import { useQuasar } from 'quasar'
import { computed, inject, onScopeDispose, provide, ref, shallowRef, watch, type InjectionKey } from 'vue'
import { boardRights, serializedAccess } from './moduleAvailability.ts'

export const boardType = 'mobileAppBoard'
/** Minimum width in pixels for columns side by side. The styles contain the same width. */
const sideBySideWidth = 900

interface ShownBoard {
  containerID: number
  columns: DashboardModule[][]
}

/** The dashboard as the user left it, to show it immediately when they return. It is only in memory. */
let lastShownBoard: ShownBoard | undefined
events.on('logoutComplete', () => void (lastShownBoard = undefined))
/** The last change in the queue. Each change waits for the previous one, also after the user has left the page. */
let lastChange: Promise<unknown> = Promise.resolve()

const sendChange = <Reply extends ContainerModules>(path: string, body: object) =>
  ajax(`dashboard/${path}`).change<Reply>(body)

const withConfig = ({ settings, ...module }: DashboardModule, config: SharedConfig) =>
  ({ ...module, settings: { ...settings, config: { ...settings.config, ...config } } }) as DashboardModule

/** Replaces the IDs in the columns of a response by the modules. */
function toShownBoard({ modules, containers }: DashboardBoard): ShownBoard {
  const modulesByID = new Map(modules.map(module => [Number(module.ID), module]))
  const { ID = 0, settings } = containers[0] ?? {}
  const columns = (settings?.columns ?? []).map(moduleIDs =>
    moduleIDs.flatMap(moduleID => modulesByID.get(moduleID) ?? []),
  )
  return { containerID: ID, columns }
}

/** Returns the request that moves a module from its current position to another one. */
function moveRequest(
  { containerID, columns }: ShownBoard,
  moduleID: number,
  target: ModulePosition,
): DashboardModuleMove {
  const fromColumn = columns.findIndex(modules => modules.some(({ ID }) => ID === moduleID))
  return {
    movedModule: moduleID,
    fromContainer: containerID,
    fromColumn,
    fromPosition: columns[fromColumn]!.findIndex(({ ID }) => ID === moduleID),
    toContainer: containerID,
    toColumn: target.column,
    toPosition: target.position,
  }
}

/**
 * Creates the state of the dashboard, and the functions that change it. Changes are optimistic, and are sent one after
 * the other. Each response has the order of modules on the server, which may include changes from another window.
 */
function createBoard() {
  const isEditing = ref(false)
  const rights = computed(boardRights)
  const $q = useQuasar()
  const isSideBySide = computed(() => $q.screen.width >= sideBySideWidth)

  /** The last state of the dashboard that the server confirmed. */
  let confirmed = lastShownBoard
  async function loadBoard(): Promise<ShownBoard> {
    const previousChange = lastChange
    await previousChange
    const response = await ajax('dashboard/getDashboard').post<DashboardBoard>({ boardType })
    // Ignore this response if the user changed something during the request. The response to that change has the
    // current state.
    if (lastChange !== previousChange) return board.value!
    confirmed = toShownBoard(response)
    return confirmed
  }
  const resource = useAsyncData(loadBoard)
  const { data: board, reload } = resource
  board.value = lastShownBoard
  onScopeDispose(() => (lastShownBoard = board.value))
  events.on('resumeApp', () => void reload())
  // Reload when the user's permissions change.
  watch(serializedAccess, (_access, previousAccess) => {
    if (previousAccess) void reload()
  })
  watch(
    () => rights.value.edit,
    mayEdit => (isEditing.value &&= mayEdit),
  )

  /** The columns while the user drags a module. Other changes appear after it is dropped. */
  const draggedColumns = shallowRef<DashboardModule[][]>()
  const columns = computed(() => draggedColumns.value ?? board.value?.columns ?? [])
  const show = (next: DashboardModule[][]) => void (board.value = { ...board.value!, columns: next })
  const showModule = (moduleID: number, change: (module: DashboardModule) => DashboardModule) =>
    show(columns.value.map(modules => modules.map(module => (module.ID === moduleID ? change(module) : module))))

  /** Sends a change that is already shown, after the previous ones. If it fails, the confirmed state is shown again. */
  function change<Reply extends ContainerModules>(send: () => Promise<Reply>): Promise<Reply | undefined> {
    function showConfirmed() {
      // If the user has made another change meanwhile, its response follows.
      if (thisChange === lastChange) board.value = confirmed
    }
    const thisChange = lastChange.then(async () => {
      try {
        const answer = await send()
        confirmed = { ...board.value!, columns: answer.colums }
        showConfirmed()
        return answer
      } catch (failure) {
        showConfirmed()
        void reload()
        void errorHandler.errorMessage(failure)
        return undefined
      }
    })
    lastChange = thisChange
    return thisChange
  }

  /** Moves a module, if it is allowed there. */
  function move(moduleID: number, target: ModulePosition) {
    const newColumns = withMovedModule(columns.value, moduleID, target)
    if (!newColumns) return
    const body = moveRequest({ ...board.value!, columns: columns.value }, moduleID, target)
    show(newColumns)
    void change(() => sendChange('moveModule', body))
  }

  return {
    resource,
    reload,
    columns,
    rights,
    isEditing,
    isSideBySide,
    startDrag: () => void (draggedColumns.value = columns.value),
    endDrag: () => void (draggedColumns.value = undefined),
    move,
    /** Adds a module, and returns its ID. */
    async add({ settings, column }: BoardOffer): Promise<number | undefined> {
      const body: EditModuleRequest = { title: '', settings, insertColumnIndex: column, module: boardType }
      const answer = await change(() => sendChange<EditModuleAnswer>('editModule', body))
      return answer?.userSetting.ID
    },
    remove(moduleID: number) {
      show(columns.value.map(modules => modules.filter(({ ID }) => ID !== moduleID)))
      void change(() => sendChange('deleteModule', { moduleID }))
    },
    setOptions(moduleID: number, settings: DashboardModuleSettings) {
      showModule(moduleID, module => ({ ...module, settings }))
      void change(() => sendChange('editModule', { title: '', settings, moduleID } satisfies EditModuleRequest))
    },
    setHeight(moduleID: number, height: number) {
      showModule(moduleID, module => withConfig(module, { height }))
      void change(() => sendChange('editModuleHeight', { moduleID, height }))
    },
    setAutoHeight(moduleID: number, autoHeight: boolean) {
      showModule(moduleID, module => withConfig(module, { autoHeight }))
      void change(() => sendChange('toggleAutoHeight', { moduleID, autoHeight }))
    },
  }
}

export type Board = ReturnType<typeof createBoard>

const boardKey: InjectionKey<Board> = Symbol('own board')

/** Creates the dashboard of a page. The components on the page get it with `useBoard`. */
export function provideBoard(): Board {
  const board = createBoard()
  provide(boardKey, board)
  return board
}

export const useBoard = () => inject(boardKey)!
