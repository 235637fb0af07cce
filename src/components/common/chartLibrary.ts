/*
 * Registers with ECharts the chart types, components and canvas renderer that charts here may use,
 * and passes on its `init`. A chart type that is not registered here cannot be drawn.
 */
import { BarChart, FunnelChart, GaugeChart, LineChart, PieChart } from 'echarts/charts'
import {
  DataZoomSliderComponent,
  GridComponent,
  LegendComponent,
  MarkLineComponent,
  TitleComponent,
  TooltipComponent,
} from 'echarts/components'
import { init, use } from 'echarts/core'
import { LabelLayout } from 'echarts/features'
import { CanvasRenderer } from 'echarts/renderers'

use([BarChart, FunnelChart, GaugeChart, LineChart, PieChart])
use([DataZoomSliderComponent, GridComponent, LegendComponent, MarkLineComponent])
use([TitleComponent, TooltipComponent, LabelLayout, CanvasRenderer])

export { init }
