// The outlines of the countries, projected once and scaled to each size of chart.

import { geoNaturalEarth1, geoPath } from 'd3-geo'
import { feature } from 'topojson-client'
import ATLAS from 'world-atlas/countries-110m.json?raw'
import type { Point } from '../marks'
// Longitude and latitude of the countries that the atlas outlines only in `countries-50m`: `geoCentroid` of each there.
import SMALL_COUNTRIES from './smallCountries.data.json'

export interface CountryShape {
  /** Empty for a territory without a code. */
  id: string
  name: string
  d: string
  /** The middle and the width of its largest piece. */
  at: Point
  width: number
}

export interface WorldShapes {
  w: number
  h: number
  countries: readonly CountryShape[]
  /** Countries too small for an outline, by their codes. */
  dots: ReadonlyMap<string, { name: string; at: Point }>
}

const WIDTH = 1000
/** Outlines to which the atlas gives no code, though there is one. */
const UNNUMBERED: Readonly<Record<string, string>> = { Kosovo: '983' }

let projected: WorldShapes | undefined

function project(): WorldShapes {
  const atlas = JSON.parse(ATLAS)
  const world = feature(atlas, atlas.objects.countries) as unknown as GeoJSON.FeatureCollection
  const projection = geoNaturalEarth1().fitWidth(WIDTH, world)
  const outline = geoPath(projection).digits(1)
  const largestPiece = (geometry: GeoJSON.Geometry) => {
    const pieces = (
      geometry.type === 'MultiPolygon' ? geometry.coordinates : [(geometry as GeoJSON.Polygon).coordinates]
    ).map((coordinates): GeoJSON.Polygon => ({ type: 'Polygon', coordinates }))
    const largest = pieces.reduce((a, b) => (outline.area(b) > outline.area(a) ? b : a))
    const [[left], [right]] = outline.bounds(largest)
    return { at: outline.centroid(largest), width: right - left }
  }
  return {
    w: WIDTH,
    h: outline.bounds(world)[1][1],
    countries: world.features
      .map(country => ({
        id:
          country.id === undefined
            ? (UNNUMBERED[country.properties?.name] ?? '')
            : String(country.id).padStart(3, '0'),
        name: String(country.properties?.name),
        d: outline(country) ?? '',
        ...largestPiece(country.geometry),
      }))
      .filter(({ name }) => name !== 'Antarctica'),
    dots: new Map(
      SMALL_COUNTRIES.map(({ id, name, lon, lat }) => [id, { name, at: projection([lon, lat])! }]),
    ),
  }
}

export function worldShapes(): WorldShapes {
  projected ??= project()
  return projected
}
