declare module 'magvar' {
  export function magvar(latitude: number, longitude: number, altitudeInKilometres: number, when: Date): number;
}
