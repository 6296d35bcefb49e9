// The world of map charts. Large: only `loadWorld` imports it.

export { countryCode } from './countries'
export { worldShapes } from './shapes'
