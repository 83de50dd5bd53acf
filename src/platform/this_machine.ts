/** Whether an address is a local one, which means the machine that opens it. */
const localNames = new Set(['localhost', '127.0.0.1', '[::1]'])

export const isOnThisMachine = (address: string) => URL.canParse(address) && localNames.has(new URL(address).hostname)
