import './chart_fonts.css';

const FACES = ['400 12px "Chart Sans"', '700 12px "Chart Sans"', '700 22px "Chart Serif"'];

/** Fetches the fonts of the charts while the user still fills in the form, so that a chart appears at once. */
export function loadChartFonts() {
  for (const face of FACES) document.fonts.load(face, '甲').catch(() => {});
}
