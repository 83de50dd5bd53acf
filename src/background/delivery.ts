/** Whether the application keeps its connection while it is in the background, so that messages still arrive. */
import { recall } from '../core_bridge/memory'
import { askToShowNotifications } from './notifications'

type DeliveryMode = 'push' | 'stay' | 'both' | 'off'

const modes: readonly string[] = ['push', 'stay', 'both', 'off'] satisfies readonly DeliveryMode[]
const isMode = (stored: string): stored is DeliveryMode => modes.includes(stored)

export const Push = {
  /** Stays as it is: there is no push service that wakes a closed application on a computer. */
  status: 'no_config',
  /** Decided by the last `applyDelivery`. */
  stayConnected: false,
}

/** The person's choice, or "auto". Earlier versions stored only "off", in another setting. */
export const readDelivery = async (): Promise<DeliveryMode | 'auto'> => {
  const stored = await recall('delivery')
  if (isMode(stored)) return stored
  return (await recall('stay_connected')) === 'off' ? 'off' : 'auto'
}

export const deliveryDecision = (mode: DeliveryMode | 'auto', pushStatus: string) => {
  switch (mode) {
    case 'off':
      return { push: false, stay: false }
    case 'stay':
      return { push: false, stay: true }
    case 'both':
      return { push: true, stay: true }
    case 'push':
    case 'auto':
      return { push: true, stay: pushStatus !== 'on' }
  }
}

export const applyDelivery = async () => {
  Push.stayConnected = deliveryDecision(await readDelivery(), Push.status).stay
  // asks for permission before the first message needs it
  if (Push.stayConnected) await askToShowNotifications()
}
