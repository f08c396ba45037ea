import uPlot from 'uplot';
import './chart.css';

/** One line of a chart. A missing value leaves a gap. */
export interface Line {
  name: string;
  values: (number | null)[];
  colour: string;
  /** Whether the area below the line is coloured. */
  filled?: boolean;
  /** The line is a limit: dashed, without points. */
  dashed?: boolean;
}

export type Chart = uPlot;

/**
 * Draws a chart in which neighbouring readings are always equally far apart, whatever the time between them. This file
 * and its library load with the first chart.
 */
export function drawChart(area: HTMLElement, days: string[], moments: string[], lines: Line[]): Chart {
  // With a reading for every pixel, draw straight lines: curves would look the same, but take seconds to draw.
  const curved = days.length < area.clientWidth;
  const chart = new uPlot(
    {
      ...sizeOf(area),
      scales: { x: { time: false, range: [-0.5, days.length - 0.5] } },
      axes: [
        {
          ...AXIS,
          size: 34,
          grid: { show: false },
          incrs: [1, 2, 5, 10, 20, 50, 100, 200, 500, 1000, 2000, 5000, 10_000],
          values: (_, places) => places.map((place) => days[place] ?? ''),
        },
        { ...AXIS, grid: { stroke: '#dbe2ea', width: 1 } },
      ],
      series: [{}, ...lines.map((line) => seriesOf(line, curved))],
      legend: { live: false },
      cursor: { drag: { x: false, y: false }, y: false },
      plugins: [tip(moments, lines)],
    },
    [days.map((_, place) => place), ...lines.map((line) => line.values)],
    area,
  );
  const resized = new ResizeObserver(() => {
    if (area.clientWidth) chart.setSize(sizeOf(area));
  });
  resized.observe(area);
  chart.hooks.destroy = [() => resized.disconnect()];
  return chart;
}

const AXIS = { stroke: '#475569', font: '14px system-ui, sans-serif', ticks: { show: false } };

const sizeOf = (area: HTMLElement) => ({ width: area.clientWidth, height: 280 });

const seriesOf = ({ name, colour, filled, dashed }: Line, curved: boolean): uPlot.Series => ({
  label: name,
  stroke: colour,
  width: dashed ? 1 : 2,
  ...(filled && { fill: `${colour}1a` }),
  ...(dashed && { dash: [5, 5], points: { show: false } }),
  ...(curved && !dashed && { paths: uPlot.paths.spline!() }),
});

const GAP = 12;

/** Shows the values of a reading next to the pointer. */
function tip(moments: string[], lines: Line[]): uPlot.Plugin {
  const box = document.createElement('div');
  box.className = 'chart-tip';
  box.hidden = true;
  return {
    hooks: {
      init: (chart) => chart.over.append(box),
      setCursor(chart) {
        const place = chart.cursor.idx;
        box.hidden = place === null || place === undefined;
        if (place === null || place === undefined) return;
        const title = document.createElement('b');
        title.textContent = moments[place]!;
        const said = lines
          .filter(({ values }) => values[place] !== null)
          .map(({ name, values }) => `\n${name}: ${values[place]}`);
        box.replaceChildren(title, ...said);
        const point = chart.valToPos(place, 'x');
        const fits = point + GAP + box.offsetWidth <= chart.over.clientWidth;
        box.style.left = `${Math.max(0, fits ? point + GAP : point - GAP - box.offsetWidth)}px`;
      },
    },
  };
}
