declare module 'magvar' {
  export function magvar(
    latitude: number,
    longitude: number,
    altitudeInKilometers: number,
    when: Date,
  ): number;
}
